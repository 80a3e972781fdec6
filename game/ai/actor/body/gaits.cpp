// The gaits of an actor: how one is chosen, and which animations belong to it.
#include <iterator>

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/weapon.h"

// Indexed by EMoveType and MoveAnimationColumn. Null where there is no animation.
static constexpr const char* MOVE_ANIMATIONS[][MAC_COUNT] = {
	{"dck_forward", "dck_backward", "dck_left", "dck_right", "stay_dck", "attack1_dck"},
	{"go_forward", "go_backward", "go_left", "go_right", "stay_war", "attack1"},
	{"rerun_forward", "rerun_backward", "rerun_left", "rerun_right", "stay_war", "attack1"},
	{"wlk_forward", "", "", "", "stay", ""},
	{"run_forward", "", "", "", "stay", ""},
	{"run_forward_exact", "", "", "", "stay", ""},
	{"dmg_forward", "", "", "", "stay_dmg", "attack1"},
	{"rush_forward", "", "", "", "stay_war", "attack1"},
	{"", "", "", "", "stay_rope", "attack_rope"},
	{"pshrek_forward", "pshrek_backward", "pshrek_left", "pshrek_right", "stay_pshrek", "attack_pshrek"},
	{"", "", "", "", "", ""},
	{"alt_forward", "alt_backward", "alt_left", "alt_right", "alt_stay", "alt_attack"},
	{"run_crooked_forward", "", "", "", "stay_war", ""},
	{"rush_forward", "", "", "", "stay_war", "attack1"},
	{"melee_forward", "", "", "", "stay_war", ""},
	{"", "", "", "", "stay_for_duck_safer", "attack_trick"},
	{"", "", "", "", "stay_wall_right", "attack_wall_right"},
	{"", "", "", "", "stay_wall_right", "attack_wall_arm_right"},
	{"rush_forward", "", "", "", "stay_war", "attack1"},
};
static_assert(std::size(MOVE_ANIMATIONS) == EMT_MOVE_COUNT);

// Actors with animations for empty hands have them under the same names, with a prefix.
static const char* GetEmptyHandedName(i32 moveType, i32 column) {
	static const auto NAMES = [] {
		std::array<std::array<TShortString, MAC_COUNT>, EMT_MOVE_COUNT> names;
		for (i32 type = 0; type < EMT_MOVE_COUNT; type++) {
			for (i32 i = 0; i < MAC_COUNT; i++) {
				names[type][i].Set(MakeText("ww_%s", MOVE_ANIMATIONS[type][i]).text);
			}
		}
		return names;
	}();
	return NAMES[moveType][column].text;
}

const char* CActor::GetMoveAnimationName(i32 moveType, i32 column) {
	if (moveType < 0 || moveType >= EMT_MOVE_COUNT || column < 0 || column >= MAC_COUNT) {
		return "";
	}
	const char* name = MOVE_ANIMATIONS[moveType][column];
	const bool hasEmptyHands = m_nCurrentWeapon == EWI_TOTAL || m_nCurrentWeapon == EWI_NONE || m_nCurrentWeapon == EWI_MELEE;
	return *name && (m_dwActorSettings & AIAP_WITHOUTWEAPON) && hasEmptyHands ? GetEmptyHandedName(moveType, column) : name;
}

i32 CActor::GetMoveDirectionIndex() const {
	for (i32 i = MAC_FORWARD; i <= MAC_RIGHT; i++) {
		if (m_dwActorControl & (AICS_FORWARD << i)) {
			return i;
		}
	}
	return -1;
}

// Null when it stands, or has none for that direction.
const char* CActor::GetMoveAnimation() {
	static constexpr f32 SLIDING = 100;
	if (m_nMoveType == EMT_MOVE_ROPEDOWN) {
		return std::fabs(m_vVelocity.y) > SLIDING ? "ropedown1" : nullptr;
	}
	const i32 direction = GetMoveDirectionIndex();
	const char* name = direction == -1 ? "" : GetMoveAnimationName(m_nMoveType, direction);
	return *name ? name : nullptr;
}

// --- Running

bool CActor::CanRunNow() {
	if (!(m_dwActorSettings & AIAP_ALLOWSPEED) || (m_nMoveType == EMT_MOVE_WOUNDED && (m_dwAnimAvailability & AIAA_HASWOUNDED))) {
		return false;
	}
	CWeapon* weapon = GetCurrentWeapon();
	if (!g_gamemode && weapon && weapon->IsFireBlocked()) {
		m_fRunTime = g_fAITime + 0.1f + 0.05f * RandomShare();
		return false;
	}
	return m_fRunTime < g_fAITime;
}

// The exact run comes first, for half a second; see RequestExactRun.
bool CActor::IsPlainRunAllowed() const {
	const auto& [windowEnd, plainStart] = m_fExactRunWindow;
	return !(m_dwAnimAvailability & AIAA_HASEXACTRUN) || (g_fAITime <= windowEnd && g_fAITime > plainStart);
}

// --- Choosing

// The gait that weapons and stance require, whatever gait was requested; -1 when there is none.
i32 CActor::GetForcedMoveType() const {
	const i32 wished = m_nWishedMoveType;
	if (wished == EMT_MOVE_CUSTOMIZE || wished == EMT_MOVE_DUCKTRICK || wished == EMT_MOVE_WALLATTACK || wished == EMT_MOVE_WALLARMATTACK) {
		return wished;
	}
	if (m_nCurrentWeapon == EWI_PANZERSHREK && !(m_dwActorSettings & AIAP_BIGGUN)) {
		return EMT_MOVE_PANZER;
	}
	if (HasSecondGun()) {
		return EMT_MOVE_ALTERNATIVE;
	}
	return m_dwMonsterFlags & MNF_DUCKED ? i32(EMT_MOVE_DUCKED) : -1;
}

i32 CActor::CalcMoveType() {
	if (ai_manualcontrol) {
		return ai_manualcontrolbodymode.Int();
	}
	const i32 forced = GetForcedMoveType();
	if (forced != -1 || m_nWishedMoveType != EMT_MOVE_RUN) {
		return forced != -1 ? forced : m_nWishedMoveType;
	}
	if (!CanRunNow()) {
		return EMT_MOVE_WALK;
	}
	return IsPlainRunAllowed() ? EMT_MOVE_RUN : EMT_MOVE_EXACTRUN;
}

void CActor::ChooseMoveType() {
	const i32 forced = GetForcedMoveType();
	m_nMoveType = forced != -1 ? forced : m_nWishedMoveType;
	if (forced == -1 && m_nWishedMoveType == EMT_MOVE_RUN && (m_dwActorControl & AICS_FORWARD) && CanRunNow()) {
		m_nMoveType = IsPlainRunAllowed() ? EMT_MOVE_RUN : EMT_MOVE_EXACTRUN;
	}
}

// A rushing actor must look in the direction of his movement.
bool CActor::IsRushCrooked() const {
	const f32 limit = ai_rushangledifflimit.Float();
	return m_LegsYaw.AngleDelta() > limit || std::fabs(WrapDegreesSigned(VectorYaw(m_vForward) - angles.heading)) > limit;
}

void CActor::UpdateMoveType() {
	static constexpr f32 AIM_PAUSE = 0.7f;
	const bool keepsAttack = (m_dwActorControl & AICS_ATTACKING) && !*GetMoveAnimationName(m_nWishedMoveType, MAC_ATTACK);
	if (!keepsAttack) {
		ChooseMoveType();
	}
	if ((m_nMoveType == EMT_MOVE_RUSH || m_nMoveType == EMT_MOVE_RUSHNOHACK) && IsRushCrooked()) {
		m_nMoveType = EMT_MOVE_RERUN;
	}
	CWeapon* weapon = GetCurrentWeapon();
	const bool isOnTheWay = m_nMoveType >= EMT_MOVE_WALK && m_nMoveType <= EMT_MOVE_EXACTRUN && (m_dwActorControl & AICS_MOVE);
	if (isOnTheWay && !(weapon && weapon->GetWeaponType() == EWT_MELEE)) {
		m_fAttackAfterMoveTime = g_fAITime + AIM_PAUSE;
	}
}
