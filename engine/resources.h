// Finds models and sounds by name.
#pragma once

#include "engine/types.h"

class IResourceManager {
public:
	virtual i32 RegisterModel(const ResName* name) = 0; // -1 without such a file; "*XXXXXXXX" is a level model's id
	virtual void UnregisterModel(i32 handle) = 0;
	virtual i32 RegisterSound(const ResName* name) = 0;
	virtual void SetPrecacheMode(bool on) = 0;
	virtual void AddDiaryEntry(const char* text) = 0;
};

class ISoundObject {
public:
	virtual const char* GetName() = 0;
};

class ISound {
public:
	virtual bool IsValidSound(i32 sound) = 0;
	virtual ISoundObject* GetSound(i32 sound) = 0; // or null
	virtual i32 RegisterSoundName(const char* name) = 0;
	virtual i32 FindSound(const char* name) = 0; // -1 unknown, registers nothing
	virtual void StopAllSounds() = 0;
};
