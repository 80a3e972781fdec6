// Which sounds the host knows already, and by what handle.
#pragma once

#include "engine/types.h"

class CMedia;

class CSoundCache {
public:
	// The handle of a sound, which is announced to the host the first time; -1 for an empty name.
	i32 Precache(const char* waveName);
	void Clear();
	void Archive(CMedia& media);
	void Dump();
};

extern CSoundCache g_CommonSoundCache;   // entities, scripts, sound entities
extern CSoundCache g_WeaponSoundCache;   // weapons, vehicles, flames
