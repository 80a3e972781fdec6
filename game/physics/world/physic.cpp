#include "game/physics/world/physic.h"

CPhysic::CPhysic() {
	m_nKind = POK_PHYSIC;
	CPhysicBase::m_pOwner = this;
}

CPhysic::~CPhysic() {}
void CPhysic::InitializePhysicSounds() {}
void CPhysic::ExpireHitEffects() {}
void CPhysic::ClearGlobalLists() {}
void CPhysic::DrawDebugLines() {}

CPhysic* CPhysic::GetLinkedPhysic() {
	return nullptr;
}

void CPhysic::RelinkToLinked() {}
