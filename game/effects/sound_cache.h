// Which sounds the host knows already, and by what handle.
#pragma once

#include "game/core/hash_table.h"

class CMedia;

// Both caches are emptied when a level is precached, and saved with the game.
class CSoundCache {
public:
	// The handle of a sound, which is announced to the host the first time; -1 for an empty name.
	i32 Precache(const char* waveName);
	void Clear();
	void Archive(CMedia& media);
	// Lists the sounds, and those that the host now gives another handle.
	void Dump();

private:
	void Save(CMedia& media);
	void Load(CMedia& media);
	void Set(const char* key, i32 sound);

	CHashTable m_Sounds; // by name without extension, with forward slashes
};

extern CSoundCache g_CommonSoundCache; // entities, scripts, sound entities
extern CSoundCache g_WeaponSoundCache; // weapons, vehicles, flames
