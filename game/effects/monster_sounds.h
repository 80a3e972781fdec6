// What monsters say, and how their steps sound.
#pragma once

#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"
#include "game/core/hash_table.h"

class CEntity;
class CMonster;

// The kinds of sounds. MONSTER_SOUNDS in the .cpp has their names in the profiles.
enum MonsterSoundType : i32 {
	MST_DAMAGE,
	MST_DAMAGE75,
	MST_DAMAGE50,
	MST_DAMAGE25,
	MST_DAMAGE_FIRE,
	MST_JUMP,
	MST_FALL_SHORT,
	MST_FALL_FAR,
	MST_HIT_FLESH,
	MST_DEATH,
	MST_SHELL_SHOCK,
	MST_FULL_SHELL_SHOCK,
	MST_URA,
	MST_SEE_GRENADE,
	MST_THROW_GRENADE,
	MST_SEE_ENEMY,
	MST_ENEMY_LOST,
	MST_ENEMY_WAS_DIE,
	MST_HOLD_POSITION,
	MST_MELEE,
	MST_GO,
	MST_FOOTSTEP_COMMON, // followed by the sounds of the surfaces
	MST_FOOTSTEP_LADDER = 30,
	MST_FOOTSTEP_LADDER_WOOD,
	MST_LANDING_COMMON, // followed by the sounds of the surfaces
	MST_LANDING_LADDER = 41,
	MST_TECHNICS_ROTATE_START,
	MST_TECHNICS_ROTATE,
	MST_DROP,
	MST_TOTAL // unknown
};

// The sounds of one kind in a profile: at most one.
class CMonsterSounds {
public:
	// Reads how often a party may be heard with each kind of sound, and resets the times.
	static void Initialize();
	static void ArchiveTimes(CMedia& media); // when each party may be heard again

	// False when there is one already, or when the name is empty.
	bool AddSound(const char* wave);
	// Does nothing when the monster's party was heard with this kind a short time ago. Since there is at most one sound,
	// every index means that one.
	void Play(CMonster* monster, i32 type, i32 index);
	void SetLoopSound(CEntity* entity, i32 index);
	static void ClearLoopSound(CEntity* entity);
	void Archive(CMedia& media);

	i32 m_nCount = 0;
	i32 m_nSound = -1;
};

// A profile that a monster refers to by name ("addsoundprofile" in its settings).
struct TMonsterSoundProfile {
	TShortString m_Name;
	CMonsterSounds m_Sounds[MST_TOTAL];
};

// There is one, g_pMonsterSoundProfiles, for each level. It owns the profiles that monsters refer to.
class CMonsterSoundProfileManager : public CEvtTarget {
public:
	~CMonsterSoundProfileManager() override;

	// Reads the profile from scripts/_templates/cry_NAME when it is first needed. Without such a file it has no sounds.
	TMonsterSoundProfile* LoadProfile(const char* name);
	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }

private:
	static const EventTable<CMonsterSoundProfileManager> s_Events;

	void EH_AddSound(CEvent* event);
	TMonsterSoundProfile* FindProfile(const char* name) const;
	TMonsterSoundProfile* MakeProfile(const char* name);

	template <class Visit>
	void ForEachProfile(Visit visit) {
		const char** names;
		intptr_t* profiles;
		const u32 count = m_Profiles.GetAll(names, profiles);
		for (u32 i = 0; i < count; i++) {
			visit(reinterpret_cast<TMonsterSoundProfile*>(profiles[i]));
		}
		CHashTable::FreeAll(names, profiles);
	}

	CHashTable m_Profiles;                      // by name
	TMonsterSoundProfile* m_pCurrent = nullptr; // that is being read
};

extern CMonsterSoundProfileManager* g_pMonsterSoundProfiles;

// MST_TOTAL for an unknown name.
i32 GetMonsterSoundType(const char* name);
// For the surface under the feet (PhysicSurface).
i32 GetFootstepSoundType(i32 surface);
i32 GetLandingSoundType(i32 surface);
i32 GetLadderSoundType(i32 surface);
