#include "game/physics/objects/physic_grenade.h"

CPhysicGrenade::CPhysicGrenade() {
	m_dwType = ET_PHYSICGRENADE;
}
