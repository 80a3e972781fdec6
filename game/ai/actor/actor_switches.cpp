// The settings of an actor that are flags.
#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/core/game_cvars.h"

namespace {

struct FlagWord {
	const char* word;
	u32 CActor::*flags; // the flag word that contains it
	u32 bit;
	bool stays = false; // later settings don't clear it
};

} // namespace

static constexpr u32 CActor::*MONSTER_FLAGS = &CActor::m_dwMonsterFlags;
static constexpr u32 CActor::*STATE = &CActor::m_dwState;

static constexpr FlagWord BODY_FLAGS[] = {
	{"alignbyground", &CActor::m_dwActorSettings, AIAP_ALIGNBYGROUND},
	{"fullbodyattack", &CActor::m_dwActorSettings, AIAP_FULLBODYATTACK},
	{"alwaysdismember", MONSTER_FLAGS, MNF_ALWAYS_DISMEMBER},
	{"nofriendlyfire", &CActor::m_dwActorSettings, AIAP_NOFRIENDLYFIRE},
	{"removeondie", &CActor::m_dwActorSettings, AIAP_REMOVEONDIE, true},
	{"noflamethrowerscatter", MONSTER_FLAGS, MNF_NO_FLAMETHROWER_SCATTER},
	{"noblood", STATE, ESB_NO_BLOOD},
	{"nodismember", MONSTER_FLAGS, MNF_NEVER_DISMEMBER},
	{"noflamedamage", STATE, ESB_NO_FLAME_DAMAGE},
	{"autoexplodecorpse", &CActor::m_dwActorSettings, AIAP_AUTOEXPLODECORPSE, true},
	{"halfflamedamage", MONSTER_FLAGS, MNF_HALF_FLAME_DAMAGE},
	{"ignorephysic", MONSTER_FLAGS, MNF_IGNORES_PHYSIC},
	{"motionblur", &CActor::m_dwActorSettings, AIAP_MOTIONBLUR},
	{"withoutweapon", &CActor::m_dwActorSettings, AIAP_WITHOUTWEAPON},
	{"ignoremeeledamage", MONSTER_FLAGS, MNF_IGNORES_MELEE_DAMAGE},
	{"ignoreheadshot", MONSTER_FLAGS, MNF_IGNORES_HEAD_SHOTS},
	{"supereyes", &CActor::m_dwActorSettings, AIAP_SUPEREYES, true},
	{"ignoremonstershadow", MONSTER_FLAGS, MNF_IGNORES_CREATURES, true},
	{"ignorebiggunmoddamage", MONSTER_FLAGS, MNF_IGNORES_BIGGUN_DAMAGE},
};

static constexpr FlagWord BEHAVIOR_FLAGS[] = {
	{"nohearalarm", &CActor::m_dwActorSettings, AIAP_NOHEARALARM},
	{"noescapeprj", &CActor::m_dwActorSettings, AIAP_NOESCAPEPRJ},
	{"nocheckbadpos", &CActor::m_dwActorSettings, AIAP_NOCHECKBADPOS},
	{"jumpfromsafer", &CActor::m_dwActorSettings, AIAP_JUMPFROMSAFER},
	{"nopreferredweapon", &CActor::m_dwActorSettings, AIAP_NOPREFERREDWEAPON},
	{"noforcedweapon", &CActor::m_dwActorSettings, AIAP_NOFORCEDWEAPON},
	{"nomoveforreload", &CActor::m_dwActorSettings, AIAP_NOMOVEFORRELOAD},
	{"noshellshock", &CActor::m_dwActorSettings, AIAP_NOSHELLSHOCK},
	{"nofiring", &CActor::m_dwActorSettings, AIAP_NOFIRING},
	{"noclimb", &CActor::m_dwActorSettings, AIAP_NOCLIMB},
	{"nodeathshock", &CActor::m_dwActorSettings, AIAP_NODEATHSHOCK},
	{"disablesignpain", &CActor::m_dwActorSettings, AIAP_DISABLESIGNPAIN},
	{"disablepain", &CActor::m_dwActorSettings, AIAP_DISABLEPAIN},
	{"disableloseweapon", &CActor::m_dwActorSettings, AIAP_DISABLELOSEWEAPON},
	{"nosmoking", &CActor::m_dwActorSettingsEx, AIAPX_NOSMOKING},
	{"nosaferuse", &CActor::m_dwActorSettingsEx, AIAPX_NOSAFERUSE},
	{"nonearpistol", &CActor::m_dwActorSettingsEx, AIAPX_NONEARPISTOL},
	{"nopushofdamage", &CActor::m_dwActorSettingsEx, AIAPX_NOPUSHOFDAMAGE},
	{"notoccupiednodes", &CActor::m_dwActorSettingsEx, AIAPX_NOTOCCUPIEDNODES},
};

// All bits of the table in one of the words.
static constexpr u32 GetMask(u32 CActor::*flags) {
	u32 mask = 0;
	for (const FlagWord& row : BEHAVIOR_FLAGS) {
		mask |= row.flags == flags ? row.bit : 0;
	}
	return mask;
}
static constexpr u32 BEHAVIOR_MASK = GetMask(&CActor::m_dwActorSettings);
static constexpr u32 BEHAVIOR_MASK_EX = GetMask(&CActor::m_dwActorSettingsEx);
static_assert(BEHAVIOR_MASK == 0x7874EE00 && BEHAVIOR_MASK_EX == 0x67); // saved games hold the words

// Sets the bit of that word, or complains about it.
template <size_t count>
static void SetFlag(CActor& actor, const FlagWord (&table)[count], const char* word, const char* kind) {
	for (const FlagWord& row : table) {
		if (!std::strcmp(row.word, word)) {
			actor.*row.flags |= row.bit;
			return;
		}
	}
	gm->Printf("Incorrect %s flag '%s'", kind, word);
	if (g_developer) {
		gm->Warning(0, "Incorrect %s flag '%s'", kind, word);
	}
}

// --- Body

void CActor::EH_BodyType(CEvent* event) {
	static constexpr const char* NAMES[] = {"bipedlike", "crablike", "fishlike", "belazlike", "humanlike"};
	if (event->args.count < 2) {
		gm->Error(1, "Incorrect arguments count in Actor setting 'BodyType'");
		return;
	}
	const char* name = event->args.GetString(1);
	const auto* found = std::find_if(std::begin(NAMES), std::end(NAMES), [&](const char* known) { return !std::strcmp(known, name); });
	if (found != std::end(NAMES)) {
		m_nBodyType = i32(found - NAMES);
	} else {
		gm->Printf("Bad value in Actor setting 'BodyType' - %s", name);
	}
	for (const FlagWord& row : BODY_FLAGS) {
		if (!row.stays) {
			this->*row.flags &= ~row.bit;
		}
	}
	for (i32 i = 2; i < event->args.count; i++) {
		SetFlag(*this, BODY_FLAGS, event->args.GetString(i), "body type");
	}
}

// --- Behaviour

// The first line gives the actor its own flags. Later ones add others to these until the next line; "reinit" makes the
// flags behind it the own ones.
void CActor::EH_BehaviorSettings(CEvent* event) {
	const auto reset = [&](u32 own, u32 ownEx) {
		m_dwActorSettings = (m_dwActorSettings & ~BEHAVIOR_MASK) | own;
		m_dwActorSettingsEx = (m_dwActorSettingsEx & ~BEHAVIOR_MASK_EX) | ownEx;
		m_dwInitialSettings = own;
		m_dwInitialSettingsEx = ownEx;
	};
	bool becomeOwn = m_dwInitialSettings == NO_SETTINGS && m_dwInitialSettingsEx == NO_SETTINGS;
	if (becomeOwn) {
		reset(0, 0);
	} else {
		reset(m_dwInitialSettings, m_dwInitialSettingsEx);
	}
	for (i32 i = 1; i < event->args.count; i++) {
		const char* word = event->args.GetString(i);
		if (!std::strcmp(word, "reinit")) {
			reset(0, 0);
			becomeOwn = true;
		} else {
			SetFlag(*this, BEHAVIOR_FLAGS, word, "behavior settings");
		}
	}
	if (becomeOwn) {
		m_dwInitialSettings = m_dwActorSettings & BEHAVIOR_MASK;
		m_dwInitialSettingsEx = m_dwActorSettingsEx & BEHAVIOR_MASK_EX;
	}
}

// --- Switches

// Whether the word is "on" or "off"; the bit follows it then.
static bool Switch(u32& flags, u32 bit, const char* word) {
	if (!std::strcmp(word, "on")) {
		flags |= bit;
	} else if (!std::strcmp(word, "off")) {
		flags &= ~bit;
	} else {
		return false;
	}
	return true;
}

static void ReadSwitch(const CEvent& event, u32& flags, u32 bit, const char* setting) {
	if (!Switch(flags, bit, event.args.count > 1 ? event.args.GetString(1) : "on")) {
		gm->Error(1, "Unknown switcher in Actor setting '%s', allowed only [on|off]", setting);
	}
}

void CActor::EH_EnemyDetector(CEvent* event) {
	ReadSwitch(*event, m_dwActorSettings, AIAP_ENEMYDETECTOR, "EnemyDetector");
}

void CActor::EH_AllowJump(CEvent* event) {
	ReadSwitch(*event, m_dwActorSettings, AIAP_ALLOWJUMP, "AllowJump");
}

void CActor::EH_AllowDuck(CEvent* event) {
	ReadSwitch(*event, m_dwActorSettings, AIAP_ALLOWDUCK, "AllowDuck");
}

void CActor::EH_AllowSpeed(CEvent* event) {
	ReadSwitch(*event, m_dwActorSettings, AIAP_ALLOWSPEED, "AllowSpeed");
}

// These two come from the game's code, so the word is argument 0.
static void ReadPostedSwitch(const CEvent& event, u32& flags, u32 bit, const char* setting) {
	if (!Switch(flags, bit, event.args.count > 0 ? event.args.GetString(0) : "on")) {
		gm->Error(1, "Incorrect parameter in Actor setting '%s'", setting);
	}
}

void CActor::EH_ManualWakeUp(CEvent* event) {
	ReadPostedSwitch(*event, m_dwActorSettings, AIAP_MANUALWAKEUP, "ManualWakeUp");
}

void CActor::EH_ManualSleep(CEvent* event) {
	ReadPostedSwitch(*event, m_dwActorSettings, AIAP_MANUALSLEEP, "ManualSleep");
	if (m_dwActorSettings & AIAP_MANUALSLEEP) {
		StayAwake();
	}
}
