#include "game/effects/monster_sounds.h"

#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/events/event_table.h"
#include "game/core/game_clock.h"
#include "game/core/parties.h"
#include "game/core/resource_handles.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/monster.h"
#include "game/effects/sound_channels.h"
#include "game/entities/event_arguments.h"
#include "game/physics/surfaces/physic_surfaces.h"

CMonsterSoundProfileManager* g_pMonsterSoundProfiles = nullptr;

// --- The kinds

namespace {

struct SoundKind {
	const char* name; // name in the profiles
	SoundChannel channel;
	const char* timeoutKey = nullptr; // name in the file of timeouts; sounds without one may be heard at any time
};

constexpr char FOOTSTEPS[] = "FootSteps";

// Indexed by MonsterSoundType.
constexpr SoundKind MONSTER_SOUNDS[] = {
	{"damage", CHAN_TALK},
	{"damage75", CHAN_TALK},
	{"damage50", CHAN_TALK},
	{"damage25", CHAN_TALK},
	{"damagefire", CHAN_TALK, "DamageFire"},
	{"jump", CHAN_FOOTSTEPS},
	{"fallshort", CHAN_TALK},
	{"fallfar", CHAN_TALK},
	{"hitflesh", CHAN_BODY},
	{"death", CHAN_BODY},
	{"shellshock", CHAN_TALK},
	{"fullshellshock", CHAN_TALK},
	{"ura", CHAN_TALK, "Ura"},
	{"seegrenade", CHAN_TALK, "SeeGrenade"},
	{"throwgrenade", CHAN_TALK, "ThrowGrenade"},
	{"seeenemy", CHAN_TALK, "SeeEnemy"},
	{"enemylost", CHAN_TALK, "EnemyLost"},
	{"enemywasdie", CHAN_TALK, "EnemyWasDie"},
	{"holdposition", CHAN_TALK, "HoldPosition"},
	{"melee", CHAN_TALK, "Melee"},
	{"go", CHAN_TALK, "Go"},
	{"footstep_common", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_metal", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_sand", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_wood", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_beton", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_carpet", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_kafel", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_setka", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_glass", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_ladder", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"footstep_ladder_wood", CHAN_FOOTSTEPS, FOOTSTEPS},
	{"landing_common", CHAN_FOOTSTEPS},
	{"landing_metal", CHAN_FOOTSTEPS},
	{"landing_sand", CHAN_FOOTSTEPS},
	{"landing_wood", CHAN_FOOTSTEPS},
	{"landing_beton", CHAN_FOOTSTEPS},
	{"landing_carpet", CHAN_FOOTSTEPS},
	{"landing_kafel", CHAN_FOOTSTEPS},
	{"landing_setka", CHAN_FOOTSTEPS},
	{"landing_glass", CHAN_FOOTSTEPS},
	{"landing_ladder", CHAN_FOOTSTEPS},
	{"technicsrotatestart", CHAN_BODY},
	{"technicsrotate", CHAN_BODY},
	{"drop", CHAN_BODY},
};
static_assert(std::size(MONSTER_SOUNDS) == MST_TOTAL);

} // namespace

i32 GetMonsterSoundType(const char* name) {
	i32 type = 0;
	while (type < MST_TOTAL && std::strcmp(MONSTER_SOUNDS[type].name, name) != 0) {
		type++;
	}
	return type;
}

// How many places after the common sound the sound for a surface comes.
static i32 GetSurfaceOffset(i32 surface) {
	static constexpr i32 SETKA = SURFACE_SETKA + 1, GLASS = SETKA + 1;
	if (surface >= SURFACE_METAL && surface <= SURFACE_SETKA) {
		return surface + 1;
	}
	return surface == SURFACE_GLASS ? GLASS : surface == SURFACE_STEEL ? SETKA : 0;
}

i32 GetFootstepSoundType(i32 surface) {
	return MST_FOOTSTEP_COMMON + GetSurfaceOffset(surface);
}

i32 GetLandingSoundType(i32 surface) {
	return MST_LANDING_COMMON + GetSurfaceOffset(surface);
}

i32 GetLadderSoundType(i32 surface) {
	return surface == SURFACE_WOOD ? MST_FOOTSTEP_LADDER_WOOD : MST_FOOTSTEP_LADDER;
}

// --- Timeouts, so that the soldiers of a party don't all shout at once

static f64 s_Timeouts[MST_TOTAL];            // seconds between two sounds of a kind
static f64 s_NextTime[EAP_COUNT][MST_TOTAL]; // moment of the game clock from which each party may be heard again

void CMonsterSounds::Initialize() {
	CScript script;
	const bool hasFile = script.LoadFile("scripts\\monstersounds.timeouts", TAG_LEVEL);
	for (i32 type = 0; type < MST_TOTAL; type++) {
		const char* key = MONSTER_SOUNDS[type].timeoutKey;
		s_Timeouts[type] = hasFile && key && script.FindKeyword(key, true) ? script.ReadInt() * 0.001 : 0;
	}
	for (f64(&party)[MST_TOTAL] : s_NextTime) {
		std::copy_n(s_Timeouts, MST_TOTAL, party);
	}
}

void CMonsterSounds::ArchiveTimes(CMedia& media) {
	media.Mark("Voices");
	for (f64(&party)[MST_TOTAL] : s_NextTime) {
		for (f64& next : party) {
			ArchiveGameSeconds(media, next);
		}
	}
}

// --- One kind in a profile

bool CMonsterSounds::AddSound(const char* wave) {
	if (!wave || !*wave || m_nCount > 0) {
		return false;
	}
	m_nSound = RegisterSound(wave);
	m_nCount = 1;
	return true;
}

void CMonsterSounds::Play(CMonster* monster, i32 type, i32) {
	f64& next = s_NextTime[monster->m_nParty < EAP_COUNT ? monster->m_nParty : u32(EAP_UNKNOWN)][type];
	const SoundChannel channel = MONSTER_SOUNDS[type].channel;
	const f64 now = GetGameMoment();
	if (m_nCount == 0 || m_nSound == -1 || now < next || (channel == CHAN_TALK && monster->IsDying())) {
		return;
	}
	monster->PlaySound(channel, m_nSound);
	next = now + s_Timeouts[type];
}

void CMonsterSounds::SetLoopSound(CEntity* entity, i32) {
	if (m_nCount > 0 && m_nSound != -1) {
		entity->nLoopSound = m_nSound;
	}
}

void CMonsterSounds::ClearLoopSound(CEntity* entity) {
	entity->nLoopSound = -1;
}

void CMonsterSounds::Archive(CMedia& media) {
	media.Mark("CMonsterSounds");
	media.ArchiveUnsigned(m_nCount);
	media.ArchiveUnsigned(m_nSound);
	if (!media.Require(m_nCount == 0 || m_nCount == 1, "number of sounds")) {
		m_nCount = 0;
	}
}

// --- The profiles

const EventTable<CMonsterSoundProfileManager> CMonsterSoundProfileManager::s_Events = {
	{ET_AddSound, &CMonsterSoundProfileManager::EH_AddSound},
};

CMonsterSoundProfileManager::~CMonsterSoundProfileManager() {
	ForEachProfile([](TMonsterSoundProfile* profile) { DeleteObject(profile); });
}

TMonsterSoundProfile* CMonsterSoundProfileManager::FindProfile(const char* name) const {
	return reinterpret_cast<TMonsterSoundProfile*>(m_Profiles.Find(name, 0));
}

TMonsterSoundProfile* CMonsterSoundProfileManager::MakeProfile(const char* name) {
	TMonsterSoundProfile* profile = MakeObject<TMonsterSoundProfile>(TAG_LEVEL);
	if (profile) {
		profile->m_Name.Set(name);
		m_Profiles.Insert(profile->m_Name.text, reinterpret_cast<intptr_t>(profile));
	}
	return profile;
}

TMonsterSoundProfile* CMonsterSoundProfileManager::LoadProfile(const char* name) {
	TShortString key;
	key.Set(name);
	if (TMonsterSoundProfile* known = FindProfile(key.text)) {
		return known;
	}
	TMonsterSoundProfile* profile = MakeProfile(key.text);
	if (!profile) {
		return nullptr;
	}
	char path[260];
	FormatText(path, sizeof path, "scripts/_templates/cry_%s", key.text);
	CScript script;
	if (!script.LoadFile(path, TAG_LEVEL)) {
		gm->Warning(0, "Can't open file '%s'", path);
		return profile;
	}
	m_pCurrent = profile;
	ReadInitServer(&script);
	m_pCurrent = nullptr;
	for (i32 type = 0; type < MST_TOTAL; type++) {
		profile->m_Sounds[type].AddSound(type == MST_DROP ? "waves/players/common/gun_out.xsa" : "waves/default");
	}
	return profile;
}

void CMonsterSoundProfileManager::EH_AddSound(CEvent* event) {
	if (!HasLeastArguments(*event, 3, 2, "Monster", "AddSound")) {
		return;
	}
	const char* name = event->args.GetString(1);
	const i32 type = GetMonsterSoundType(name);
	if (type == MST_TOTAL) {
		gm->Warning(0, "Incorrect sound type name '%s'", name);
	} else if (m_pCurrent) {
		m_pCurrent->m_Sounds[type].AddSound(event->args.GetString(2));
	}
}

static void ArchiveProfile(CMedia& media, TMonsterSoundProfile& profile) {
	media.Archive(profile.m_Name);
	for (CMonsterSounds& sounds : profile.m_Sounds) {
		sounds.Archive(media);
	}
}

// Each profile is saved behind its name, which it then repeats itself.
void CMonsterSoundProfileManager::Archive(CMedia& media) {
	media.Mark("<CMonsterSoundProfileManager>");
	u32 count = m_Profiles.Count();
	media.Archive(count);
	if (media.saving) {
		ForEachProfile([&media](TMonsterSoundProfile* profile) {
			media.Archive(profile->m_Name);
			ArchiveProfile(media, *profile);
		});
		return;
	}
	for (u32 i = 0; i < count && !media.failed; i++) {
		TShortString name;
		media.Archive(name);
		if (media.failed) {
			return;
		}
		TMonsterSoundProfile* profile = FindProfile(name.text);
		if (!profile) {
			profile = MakeProfile(name.text);
		}
		if (!profile) {
			media.failed = true;
			return;
		}
		ArchiveProfile(media, *profile);
	}
}
