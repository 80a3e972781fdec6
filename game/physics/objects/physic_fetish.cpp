#include "game/physics/objects/physic_fetish.h"

CPhysicFetish::CPhysicFetish() {
	m_dwType = ET_PHYSICFETISH;
}
