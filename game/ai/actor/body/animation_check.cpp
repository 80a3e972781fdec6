// Finds out once, when the actor is made, which animations its model has, and reports missing ones.
#include <algorithm>
#include <iterator>

#include "engine/game_import.h"
#include "engine/model.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/pain_config.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/hit_zones.h"

// --- What belongs together

static constexpr struct {
	u32 flag;
	const char* names[8]; // all of them
} SETS[] = {
	{AIAA_HASTHROW, {"attack_throw"}},
	{AIAA_HASBUTTKICK, {"attack_butt_kick1", "melee_forward", "attack_forward_butt_kick1"}},
	{AIAA_HASAGONIA, {"agonia"}},
	{AIAA_HASWOUNDED, {"stay_dmg", "dmg_right", "dmg_left", "dmg_backward", "dmg_forward"}},
	{AIAA_HASDEATHS,
     {"death_chest1", "death_chest2", "death_fire_chest1", "death_fire_chest2", "death_fire_stomach1", "death_fire_stomach2",
      "death_stomach1", "death_stomach2"}},
	{AIAA_HASATTACK1, {"attack1"}},
	{AIAA_HASMELEEKICK, {"attack_melee_kick1", "attack_melee_kick2"}},
	{AIAA_HASMELEELOW, {"attack_melee_low1"}},
	{AIAA_HASRELOAD, {"reload"}},
	{AIAA_HASJUMP, {"jmp_start", "jmp_end", "jmp_fly"}},
	{AIAA_HASTURN, {"turn_left", "turn_right"}},
	{AIAA_HASRUSH, {"rush_forward"}},
	{AIAA_HASRUSHATTACK, {"rush_forward", "rush_forward_attack", "rush_backward_attack", "rush_left_attack", "rush_right_attack"}},
	{AIAA_HASROPE, {"attack_rope", "stay_rope", "ropedown1"}},
	{AIAA_HASPISTOLCHANGE, {"get_pistol", "hide_pistol", "change_to_pistol"}},
	{AIAA_HASFALLINGGRENADE, {"downup_facedown", "falling_grenade"}},
	{AIAA_HASFIRING, {"firing"}},
	{AIAA_HASSHELLSHOCK, {"shell_shock"}},
	{AIAA_HASWALLSTAY,
     {"stay_wall_left", "stay_wall_right", "see_wall_left", "see_wall_right", "stay_dck_wall_left", "stay_dck_wall_right",
      "see_dck_wall_left", "see_dck_wall_right"}},
	{AIAA_HASWALLATTACK,
     {"attack_throw_wall_right", "attack_throw_wall_left", "attack_dck_throw_wall_right", "attack_dck_throw_wall_left", "attack_wall_right",
      "attack_wall_left", "attack_dck_wall_right", "attack_dck_wall_left"}},
	{AIAA_HASPANZER, {"pshrek_forward", "pshrek_backward", "pshrek_left", "pshrek_right", "stay_pshrek", "attack_pshrek", "pshrek_reload"}},
	{AIAA_HASEXACTRUN, {"run_forward_exact"}},
	{AIAA_HASBLUDGEON, {"attack_bludgeon1", "attack_bludgeon2"}},
	{AIAA_HASCROOKEDRUN, {"run_crooked_forward"}},
	{AIAA_HASDOWNUP, {"downup_facedown", "downup_faceup"}},
	{AIAA_HASALTERNATIVE, {"alt_stay", "alt_attack", "alt_reload", "alt_forward", "alt_backward", "alt_left", "alt_right"}},
	{AIAA_HASTRICK, {"attack_trick", "attack_throw_dck_trick", "attack_trick_prepare"}},
	{AIAA_HASWALLARM, {"attack_wall_arm_right", "attack_wall_arm_left", "attack_dck_wall_arm_right", "attack_dck_wall_arm_left"}},
	{AIAA_HASSHUTTER, {"click_shutter1", "click_shutter2", "get_weapon_from_back"}},
};

static bool HasAll(CActor& actor, const char* const* names, size_t count) {
	return std::all_of(names, names + count, [&](const char* name) { return !name || actor.HasAnimation(name); });
}

// How many there are, from 1 on without a gap.
static i32 CountAnimations(CActor& actor, const char* family) {
	i32 count = 0;
	while (actor.HasAnimation(MakeText("%s%d", family, count + 1).text)) {
		count++;
	}
	return count;
}

// The first one for every part of the body that has any.
static bool HasPainAnimations(CActor& actor, const char* (*getFamily)(i32 part)) {
	for (i32 part = HZT_HEAD; part <= HZT_TORSO; part++) {
		const char* family = getFamily(part);
		if (*family && !actor.HasAnimation(MakeText("%s1", family).text)) {
			return false;
		}
	}
	return true;
}

const char* CActor::GetModelFile() const {
	return m_pModel ? m_pModel->GetName() : "<no_model>";
}

// --- What every body needs

static void Need(CActor& actor, const char* name) {
	if (!actor.HasAnimation(name)) {
		gm->Error(1, "'%s' animation is not exist", name);
	}
}

// The more ways a body can go, the more animations it needs.
void CActor::CheckSimpleBody() {
	const bool runs = m_dwActorSettings & AIAP_ALLOWSPEED;
	if (m_nBodyType == ABT_CRABLIKE) {
		Need(*this, "wlk_left");
		Need(*this, "wlk_right");
		if (runs) {
			Need(*this, "run_left");
			Need(*this, "run_right");
		}
	}
	if (m_nBodyType != ABT_FISHLIKE) {
		Need(*this, "wlk_backward");
	}
	Need(*this, "wlk_forward");
	if (runs) {
		Need(*this, "run_forward");
	}
	static constexpr const char* PANZER[] = {"pshrek_forward", "stay_pshrek", "attack_pshrek"};
	if (HasAll(*this, PANZER, std::size(PANZER))) {
		m_dwAnimAvailability |= AIAA_HASPANZER;
	}
}

// Whether it would ever take that gait.
bool CActor::UsesMoveType(i32 type) {
	switch (type) {
	case EMT_MOVE_DUCKED: return m_dwActorSettings & AIAP_ALLOWDUCK;
	case EMT_MOVE_WARY:
	case EMT_MOVE_RERUN:
	case EMT_MOVE_WALK:
	case EMT_MOVE_RUN:
	case EMT_MOVE_RUNWARY: return true;
	case EMT_MOVE_EXACTRUN: return m_dwAnimAvailability & AIAA_HASEXACTRUN;
	case EMT_MOVE_WOUNDED: return m_dwAnimAvailability & AIAA_HASWOUNDED;
	case EMT_MOVE_ROPEDOWN: return m_dwAnimAvailability & AIAA_HASROPE;
	case EMT_MOVE_PANZER: return m_dwWeaponMask & (1u << EWI_PANZERSHREK);
	case EMT_MOVE_MELEE: return FindWeaponByType(EWT_MELEE) != nullptr;
	default: return false;
	}
}

void CActor::CheckHumanBody() {
	i32 missing = 0;
	for (i32 type = 0; type < EMT_MOVE_COUNT; type++) {
		for (i32 column = 0; column < MAC_COUNT && UsesMoveType(type); column++) {
			const char* name = GetMoveAnimationName(type, column);
			if (*name && !HasAnimation(name)) {
				gm->Warning(0x10, "'%s' animation is not exist, model '%s', mode '%s'", name, GetModelFile(), GetBodyModeName(type));
				missing++;
			}
		}
	}
	if (missing > 0) {
		gm->Error(2, "Any animation not exist, error count %d, model %s", missing, GetModelFile());
	}
}

void CActor::CheckAnimations() {
	m_dwAnimAvailability = m_dwAltAttackAnims = 0;
	m_nHumorCount = CountAnimations(*this, "humor");
	m_nPainCount = CountAnimations(*this, "pain");
	m_nDuckDeathCount = CountAnimations(*this, "dth_duck");
	m_nFrontDeathCount = CountAnimations(*this, "dth_front");
	m_nBackDeathCount = CountAnimations(*this, "dth_back");
	for (const auto& set : SETS) {
		if (HasAll(*this, set.names, std::size(set.names))) {
			m_dwAnimAvailability |= set.flag;
		}
	}
	// An actor who can duck needs these animations ducked as well.
	if ((m_dwActorSettings & AIAP_ALLOWDUCK) && !HasAnimation("attack1_dck")) {
		m_dwAnimAvailability &= ~AIAA_HASATTACK1;
	}
	if ((m_dwActorSettings & AIAP_ALLOWDUCK) && !HasAnimation("reload_dck")) {
		m_dwAnimAvailability &= ~AIAA_HASRELOAD;
	}
	m_dwAnimAvailability |= HasPainAnimations(*this, GetPainTableRow) ? AIAA_HASPAINPARTS : 0u;
	m_dwAnimAvailability |= HasPainAnimations(*this, GetPainAnimName) ? AIAA_HASPAINPARTS2 : 0u;
	m_dwAltAttackAnims |= HasAnimation("alt_attack_butt_kick1") ? ALT_BUTT_KICK : 0u;
	m_dwAltAttackAnims |= HasAnimation("alt_attack_melee_low1") ? ALT_MELEE_LOW : 0u;
	Need(*this, "stay");
	Need(*this, "default");
	if (m_nBodyType == ABT_HUMANLIKE) {
		CheckHumanBody();
	} else if (m_nBodyType >= ABT_BIPEDLIKE && m_nBodyType <= ABT_BELAZLIKE) {
		CheckSimpleBody();
	}
}
