#include "game/effects/monster_sounds.h"

CMonsterSoundProfileManager* g_pMonsterSoundProfiles = nullptr;

void CMonsterSounds::Initialize() {}

bool CMonsterSounds::AddSound(const char* wave) {
	return false;
}

void CMonsterSounds::Play(CMonster* monster, i32 type, i32 index) {}
void CMonsterSounds::SetLoopSound(CEntity* entity, i32 index) {}
void CMonsterSounds::ClearLoopSound(CEntity* entity) {}
void CMonsterSounds::Archive(CMedia& media) {}

CMonsterSoundProfileManager::CMonsterSoundProfileManager() {}
CMonsterSoundProfileManager::~CMonsterSoundProfileManager() {}

TMonsterSoundProfile* CMonsterSoundProfileManager::LoadProfile(const char* name) {
	return nullptr;
}

void CMonsterSoundProfileManager::Archive(CMedia& media) {}

i32 GetMonsterSoundType(const char* name) {
	return MST_TOTAL;
}

i32 GetFootstepSoundType(i32 surface) {
	return MST_FOOTSTEP_COMMON;
}

i32 GetLandingSoundType(i32 surface) {
	return MST_LANDING_COMMON;
}

i32 GetLadderSoundType(i32 surface) {
	return MST_FOOTSTEP_LADDER;
}
