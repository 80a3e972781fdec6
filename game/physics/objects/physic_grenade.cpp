#include "game/physics/objects/physic_grenade.h"

CPhysicGrenade::CPhysicGrenade() {
	m_dwType = ET_PHYSICGRENADE;
}

void CPhysicGrenade::Throw(const QVec3& start, const QVec3& velocity, CEntity* thrower) {}
void CPhysicGrenade::SetFuse(f32 seconds, const TSplinterParameters* splinters) {}
