#include "game/physics/objects/physic_fetish.h"

CPhysicFetish::CPhysicFetish() {
	m_dwType = ET_PHYSICFETISH;
}

bool CPhysicFetish::PoolUpdate(CEntity* viewer, bool force) {
	return false;
}
