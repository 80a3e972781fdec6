#include "game/effects/effects_manager.h"

CEffectsManager* g_pEffMgr = nullptr;

CEffectsManager::CEffectsManager() {}
CEffectsManager::~CEffectsManager() {}
void CEffectsManager::Init() {}
void CEffectsManager::PrecacheEffects(const char* mapName, const TClientRecord* client) {}

CStdEffect* CEffectsManager::GetEffect(i32 id) {
	return nullptr;
}

i32 CEffectsManager::GetEffectId(const char* name) {
	return -1;
}

const char* CEffectsManager::GetEffectName(i32 id) {
	return nullptr;
}

bool CEffectsManager::IsEffectRegistered(const char* name) {
	return false;
}

i32 CEffectsManager::GetEffectCount() {
	return 0;
}

f32 CEffectsManager::GetEffectRadius(i32 id) {
	return 0.0f;
}

f32 CEffectsManager::GetEffectDamage(i32 id) {
	return 0.0f;
}

void CEffectsManager::CreateEffect(i32 id, i32 room) {}
void CEffectsManager::CreateEffect(i32 id, CEntity* entity) {}
void CEffectsManager::CreateEffect(i32 id, i32 room, const QVec3& origin) {}
void CEffectsManager::CreateEffect(i32 id, i32 room, const QVec3& origin, const QVec3& direction) {}
void CEffectsManager::CreateEffect(i32 id, CEntity* entity, const QVec3& origin, const QVec3& direction, i32 extra) {}
void CEffectsManager::StopEffect(i32 id, CEntity* entity) {}
