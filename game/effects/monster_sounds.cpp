#include "game/effects/monster_sounds.h"

CMonsterSoundProfileManager* g_pMonsterSoundProfiles = nullptr;

void CMonsterSounds::Initialize() {}

CMonsterSoundProfileManager::CMonsterSoundProfileManager() {}
CMonsterSoundProfileManager::~CMonsterSoundProfileManager() {}

TMonsterSoundProfile* CMonsterSoundProfileManager::LoadProfile(const char* name) {
	return nullptr;
}

void CMonsterSoundProfileManager::Archive(CMedia& media) {}
