#include "game/physics/objects/ragdoll_physic.h"

CRagdollPhysic::CRagdollPhysic() {
	m_dwType = ET_RAGDOLL;
}

void CRagdollPhysic::UpdateBones() {}
