// What monsters say and how their steps sound.
#pragma once

#include "game/core/events/evt_target.h"

struct TMonsterSoundProfile;

// The sounds of one kind in a profile.
class CMonsterSounds {
public:
	// Reads how often each kind may be heard.
	static void Initialize();
};

// There is one, g_pMonsterSoundProfiles, for each level. It owns the profiles that monsters name.
class CMonsterSoundProfileManager : public CEvtTarget {
public:
	CMonsterSoundProfileManager();
	~CMonsterSoundProfileManager() override;

	// Reads the profile the first time.
	TMonsterSoundProfile* LoadProfile(const char* name);
	void Archive(CMedia& media) override;
};

extern CMonsterSoundProfileManager* g_pMonsterSoundProfiles;
