#include "game/physics/objects/physic_bullet.h"

CPhysicBullet::CPhysicBullet() {
	m_dwType = ET_BULLET;
}

void CPhysicBullet::InitTemplate() {}
void CPhysicBullet::Launch(TLeadShot* shot, CEntity* fieldOwner) {}

CEntity* CPhysicBullet::GetShooter() const {
	return nullptr;
}

void CPhysicBullet::Release() {}
void CPhysicBullet::ReturnToPool() {}
