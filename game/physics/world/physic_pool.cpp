#include "game/physics/world/physic_pool.h"

CPhysicPool*g_pPhysicPool = nullptr;

CPhysicPool::CPhysicPool() {}
CPhysicPool::~CPhysicPool() {}

i32 CPhysicPool::FindType(i32 model, u32 typeMask) {
	return NO_PHYSIC_POOL;
}

bool CPhysicPool::IsWeaponType(i32 type) {
	return false;
}

void CPhysicPool::CheckPool(i32 type) {}
void CPhysicPool::AllocateEntities() {}
void CPhysicPool::InitializePools() {}

CPhysic*CPhysicPool::GetInstance(i32 type) {
	return nullptr;
}

void CPhysicPool::Update() {}
void CPhysicPool::Archive(CMedia& media) {}

CPhysicPool*GetPhysicPool() {
	return g_pPhysicPool;
}
