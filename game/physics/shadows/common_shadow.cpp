#include "game/physics/shadows/common_shadow.h"

CCommonShadow::CCommonShadow() {}
CCommonShadow::~CCommonShadow() {}
void CCommonShadow::OptimizeLinked() {}
void CCommonShadow::SetEntity(CEntity* entity) {}
void CCommonShadow::Archive(CMedia& media) {}
void CCommonShadow::Update(CEntity* entity, CPhysicGeom* contact) {}
void CCommonShadow::DestroyPhysic() {}
void CCommonShadow::DebugDraw() {}
void CCommonShadow::SetTemplate(const char* name) {}

bool CCommonShadow::IsBound() {
	return false;
}

bool CCommonShadow::IsLift() {
	return false;
}
