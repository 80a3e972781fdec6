#include "game/effects/sound_cache.h"

#include "engine/game_import.h"
#include "engine/resources.h"
#include "engine/stream/media.h"
#include "game/core/text/path_text.h"

CSoundCache g_CommonSoundCache;
CSoundCache g_WeaponSoundCache;

// A sound that the host refused stands in the table like an absent one, and is tried again.
static constexpr i32 NO_SOUND = -1;

static i32 RegisterSound(const char* key) {
	ResName name;
	name.Set(key);
	return gm->pCM->RegisterSound(&name);
}

void CSoundCache::Set(const char* key, i32 sound) {
	m_Sounds.Remove(key);
	m_Sounds.Insert(key, sound);
}

i32 CSoundCache::Precache(const char* waveName) {
	if (!waveName || !*waveName) {
		return NO_SOUND;
	}
	const char* key = StripExtension(PathSlashCopy(waveName));
	i32 sound = i32(m_Sounds.Find(key, NO_SOUND));
	if (sound == NO_SOUND) {
		sound = RegisterSound(key);
		gm->DPrintf("CSoundCache - Server has precached sound '%s' with id %d", key, sound);
		Set(key, sound);
	}
	return sound;
}

void CSoundCache::Clear() {
	m_Sounds.Clear();
	gm->DPrintf("CSoundCache - Server has cleared sound cache");
}

void CSoundCache::Archive(CMedia& media) {
	media.Mark("<CSoundCache>");
	if (media.saving) {
		Save(media);
	} else {
		Load(media);
	}
}

void CSoundCache::Save(CMedia& media) {
	const char** keys;
	intptr_t* values;
	u32 count = m_Sounds.GetAll(keys, values);
	media.Archive(count);
	for (u32 i = 0; i < count; i++) {
		u32 sound = u32(values[i]);
		TShortString name;
		name.Set(keys[i]);
		media.Archive(sound);
		media.Archive(name);
	}
	CHashTable::FreeAll(keys, values);
}

void CSoundCache::Load(CMedia& media) {
	u32 count = 0;
	media.Archive(count);
	for (u32 i = 0; i < count; i++) {
		u32 saved = 0;
		TShortString name;
		media.Archive(saved);
		media.Archive(name);
		if (media.failed) {
			return;
		}
		const i32 sound = i32(m_Sounds.Find(name.text, NO_SOUND));
		if (sound == NO_SOUND) {
			Set(name.text, i32(saved));
			RegisterSound(name.text);
		} else if (sound != i32(saved)) {
			gm->Error(2, "CSoundCache - inconsitent sound cache. Exist index %d. Saved index %d. Wave name '%s'.", sound, i32(saved),
			          name.text);
		}
	}
}

void CSoundCache::Dump() {
	gm->Printf("CSoundCache content");
	const char** keys;
	intptr_t* values;
	const u32 count = m_Sounds.GetAll(keys, values);
	for (u32 i = 0; i < count; i++) {
		const i32 sound = i32(values[i]);
		gm->Printf(RegisterSound(keys[i]) == sound ? "%d '%s'" : "Inconsitent cache %d '%s'", sound, keys[i]);
	}
	CHashTable::FreeAll(keys, values);
	gm->Printf(" ");
}
