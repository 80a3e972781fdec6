#include "game/world/sound_cache.h"

CSoundCache g_CommonSoundCache;
CSoundCache g_WeaponSoundCache;

i32 CSoundCache::Precache(const char* waveName) {
	return -1;
}

void CSoundCache::Clear() {}
void CSoundCache::Archive(CMedia& media) {}
void CSoundCache::Dump() {}
