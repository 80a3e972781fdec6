#include "game/creatures/projectiles/projectile.h"

#include "game/entities/entity_pool.h"

static EntityPool<CProjectile, 32> s_Pool;

CProjectile::CProjectile() {
	m_dwType = ET_PROJECTILE;
}

void* CProjectile::operator new(size_t size) noexcept {
	return s_Pool.Take();
}

void CProjectile::operator delete(void* memory) {
	s_Pool.Give(memory);
}

void CProjectile::InitPool() {
	s_Pool.Relink();
}
