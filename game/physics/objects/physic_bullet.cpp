#include "game/physics/objects/physic_bullet.h"

CPhysicBullet::CPhysicBullet() {
	m_dwType = ET_BULLET;
}
