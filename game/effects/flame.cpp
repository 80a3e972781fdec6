#include "game/effects/flame.h"

#include "game/entities/entity_pool.h"

static EntityPool<CFlame, 256> s_Pool;
static bool s_bLevelRuns = false;

CFlame::CFlame() {
	m_dwType = ET_FLAME;
}

void* CFlame::operator new(size_t size) noexcept {
	return s_bLevelRuns ? s_Pool.Take() : nullptr;
}

void CFlame::operator delete(void* memory) {
	s_Pool.Give(memory);
}

void CFlame::Initialize() {
	s_Pool.Relink();
	s_bLevelRuns = true;
}

void CFlame::ReleaseAll() {
	s_bLevelRuns = false;
}

CFlame* CFlame::GetNext(const CFlame* previous) {
	return s_Pool.GetNext(previous);
}

void CFlame::CountFireSounds() {}

CFlame* CFlame::IgniteAt(const QVec3& point, i32 room, i32 duration, f32 damagePerSecond, i32 model, i32 attacker) {
	return nullptr;
}

CFlame* CFlame::Ignite(CEntity* entity, i32 duration, f32 damagePerSecond) {
	return nullptr;
}

void CFlame::Prolong(i32 duration) {}

CFlame* FindFlameOnEntity(const CEntity* entity) {
	return nullptr;
}
