#include "game/creatures/technics.h"

#include "game/physics/objects/technic_shadow.h"

CTechnics::CTechnics() {
	m_dwType = ET_TECHNICS;
}

CPhysicShadow* CTechnics::GetMover() {
	return m_pTechnicShadow;
}
