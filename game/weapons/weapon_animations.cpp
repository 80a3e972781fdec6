// Chooses the animation for a standard weapon's model, and for its owner.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/standard_weapon.h"

// How many additional animations each kind of weapon has for a shot, by fire mode. Counted in the first model that is
// loaded for the kind.
static constexpr i32 NOT_COUNTED = -1;
static constexpr i32 MOST_ALT_ANIMATIONS = 10;
static i32 s_AltAnimations[EWI_TOTAL][2];

void CWeaponStd::ClearAltAnimationCounts() {
	for (auto& counts : s_AltAnimations) {
		std::fill(std::begin(counts), std::end(counts), NOT_COUNTED);
	}
}

static bool HasAnimation(IModel* model, const char* name) {
	return model->FindAnimation(name) != -1;
}

#define SHOT_ANIMATIONS(name) \
	{ name, name "0", name "1", name "2", name "3", name "4", name "5", name "6", name "7", name "8", name "9" }
using ShotAnimations = const char* const[MOST_ALT_ANIMATIONS + 1];
static constexpr ShotAnimations BURSTS = SHOT_ANIMATIONS("burst_loop"), ALT_BURSTS = SHOT_ANIMATIONS("burst_alt_loop");

// Chooses one of the animations for a shot. The first and the last are half as likely as the others.
static const char* ChooseShotAnimation(i32 weapon, i32 mode, const ShotAnimations& names) {
	const i32 count = weapon < EWI_TOTAL ? std::max(s_AltAnimations[weapon][mode], 0) : 0;
	return names[FloatToInt(f32(count) * RandomPart() + 0.5f)];
}

static const char* GetModeChangeAnimation(IModel* model, i32 mode) {
	const char* name = mode == EWM_PRIMARY ? "primary_to_secondary" : "secondary_to_primary";
	if (HasAnimation(model, name)) {
		return name;
	}
	gm->Printf("Animation \"%s\" not found, using \"default\"", name);
	return "default";
}

const char* CWeaponStd::GetAnimationName(i32 state) {
	if (m_bHidden || !m_pModel) {
		return "default";
	}
	switch (state == -1 ? m_dwState : u32(state)) {
	case EWST_FIRING_ALT_INITIAL:
	case EWST_FIRING_ALT:
		if (HasAltModeAnimations()) {
			return ChooseShotAnimation(GetWeaponId(), m_nFireMode, ALT_BURSTS);
		}
		[[fallthrough]];
	case EWST_FIRING_INITIAL:
	case EWST_FIRING: return ChooseShotAnimation(GetWeaponId(), m_nFireMode, BURSTS);
	case EWST_MODE_CHANGING: return HasAltModeAnimations() ? GetModeChangeAnimation(m_pModel, m_nFireMode) : "default";
	case EWST_RELOADING: return m_nClip == 0 && HasAnimation(m_pModel, "reload_full") ? "reload_full" : "reload";
	case EWST_READY: return m_nFireMode != EWM_PRIMARY && HasAltModeAnimations() ? "alt_default" : "default";
	default: return "default";
	}
}

// Counts name0, name1 and so on. The name is null for a kind without animations for its shots.
static i32 CountAltAnimations(IModel* model, const char* name) {
	i32 count = 0;
	while (name && count < MOST_ALT_ANIMATIONS && HasAnimation(model, MakeText("%s%d", name, count).text)) {
		count++;
	}
	return count;
}

void CWeaponStd::LoadAltAnimations(const char* parameterPath) {
	CWeapon::LoadAltAnimations(parameterPath);
	const i32 weapon = GetWeaponId();
	if (!m_pModel || weapon >= EWI_TOTAL) {
		return;
	}
	for (i32 mode : {EWM_PRIMARY, EWM_SECONDARY}) {
		i32& count = s_AltAnimations[weapon][mode];
		if (count != NOT_COUNTED) {
			continue;
		}
		m_nFireMode = mode;
		count = CountAltAnimations(m_pModel, GetAnimationName(EWST_FIRING));
		if (count != 0 && g_developer) {
			gm->DPrintf("found alt animations for weapon \"%s\", mode, count %d", GetWeaponName(), count);
		}
	}
	m_nFireMode = EWM_PRIMARY;
}

bool CWeaponStd::IsPlaying(const char* animation) {
	return m_pModel && !m_bHidden && !m_Animation.finished && i32(m_Animation.animation) == m_pModel->FindAnimation(animation);
}

i32 CWeaponStd::GetOwnerAnimation(i32 normal) {
	static constexpr i32 SHOOTS = 9, PUTS_AWAY = 18, TAKES_UP = 19, LOADS = 20;
	switch (m_dwState) {
	case EWST_RELOADING:
	case EWST_RELOADING_INITIAL: return LOADS;
	case EWST_ACTIVATING: return TAKES_UP;
	case EWST_DEACTIVATING: return PUTS_AWAY;
	case EWST_RECHARGING:
	case EWST_FIRING: return normal == 0 ? SHOOTS : normal;
	default: return normal;
	}
}
