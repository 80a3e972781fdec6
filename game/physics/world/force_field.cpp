#include "game/physics/world/force_field.h"

CForceField*g_pForceField = nullptr;

CForceField::CForceField() {}
CForceField::~CForceField() {}
void CForceField::ReadScript() {}
void CForceField::Shutdown() {}
void CForceField::BindEntities() {}

bool CForceField::Apply(const BBox& box) {
	return false;
}

void CForceField::Archive(CMedia& media) {}
