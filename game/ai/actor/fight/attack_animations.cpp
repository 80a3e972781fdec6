// The animations for attacks and reloading.
//
// The weapon fires at its own rate. The animation depends on the weapon, the gait and the stance, and is chosen again in
// every frame. When it ends, so does the attack.

#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/events/event_names.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon.h"

static constexpr i32 HI = 1; // animation channel

// The names at a wall, by stance and side: standing right and left, ducked right and left.
using WallNames = const char* const[4];
static constexpr WallNames THROW_AT_WALL = {"attack_throw_wall_right", "attack_throw_wall_left", "attack_dck_throw_wall_right",
                                            "attack_dck_throw_wall_left"};
static constexpr WallNames SHOOT_AT_WALL = {"attack_wall_right", "attack_wall_left", "attack_dck_wall_right", "attack_dck_wall_left"};
static constexpr WallNames ARM_AT_WALL = {"attack_wall_arm_right", "attack_wall_arm_left", "attack_dck_wall_arm_right",
                                          "attack_dck_wall_arm_left"};

const char* CActor::ChooseAtWall(const char* const (&names)[4]) const {
	return names[(m_dwMonsterFlags & MNF_DUCKED ? 2 : 0) + (m_dwActorControl & AICS_MIRRORAIM ? 1 : 0)];
}

// The next animation may follow at once.
bool CActor::PlayAttack(const char* name, bool keep) {
	if (!PlayBothChannels(name, keep)) {
		return false;
	}
	AllowAnimChange();
	return true;
}

// An actor that strikes at another one doesn't turn after him; the player isn't let off so easily.
void CActor::HoldTurns() {
	static constexpr f32 TIME = 0.3f;
	if (!IsEnemyPlayer()) {
		m_fTurnFreezeTime = g_fAITime + TIME;
	}
}

// --- One function for each kind of weapon. When it returns nothing, the general rules apply

CActor::AttackAnswer CActor::AnimateStrike(u32 needed, const char* family) {
	if (!(m_dwActorControl & (AICS_ATTACKING1 | AICS_ATTACKING2)) || !(m_dwAnimAvailability & needed)) {
		return {};
	}
	if (!PlayAttack(MakeText("%s%d", family, m_dwActorControl & AICS_ATTACKING1 ? 1 : 2).text, true)) {
		return earNone;
	}
	HoldTurns();
	return earBodyAttack;
}

CActor::AttackAnswer CActor::AnimateThrow() {
	if (!(m_dwActorControl & AICS_ANY_ATTACKING) || !(m_dwAnimAvailability & AIAA_HASTHROW)) {
		return {};
	}
	const char* name = "attack_throw";
	if (m_nMoveType == EMT_MOVE_DUCKTRICK && (m_dwAnimAvailability & AIAA_HASTRICK)) {
		name = "attack_throw_dck_trick";
	} else if (IsAtWall() && (m_dwAnimAvailability & AIAA_HASWALLATTACK)) {
		name = ChooseAtWall(THROW_AT_WALL);
	}
	if (m_dwActorControl & (AICS_ATTACK1 | AICS_ATTACK2 | AICS_ATTACK3)) {
		m_dwHiddenWeapons &= ~HAND_GRENADES;
	}
	return PlayAttack(name, true) ? earBodyAttack : earNone;
}

// Attacks out of cover. Null for a normal attack.
const char* CActor::GetCoverAttack(bool hasTrick, bool hasArm) const {
	if (hasTrick && m_nMoveType == EMT_MOVE_DUCKTRICK && (m_dwAnimAvailability & AIAA_HASTRICK)) {
		return "attack_trick";
	}
	if (m_nMoveType == EMT_MOVE_WALLATTACK && (m_dwAnimAvailability & AIAA_HASWALLATTACK)) {
		return ChooseAtWall(SHOOT_AT_WALL);
	}
	if (hasArm && m_nMoveType == EMT_MOVE_WALLARMATTACK && (m_dwAnimAvailability & AIAA_HASWALLARM)) {
		return ChooseAtWall(ARM_AT_WALL);
	}
	return nullptr;
}

CActor::AttackAnswer CActor::AnimateGun(bool hasTrick, bool hasArm) {
	const char* name = m_dwActorControl & AICS_ANY_ATTACKING ? GetCoverAttack(hasTrick, hasArm) : nullptr;
	return name && PlayAttack(name, true) ? AttackAnswer(earBodyAttack) : AttackAnswer();
}

// Submachine guns are also fired on the run.
CActor::AttackAnswer CActor::AnimateSubmachineGun(bool moving) {
	static constexpr const char* ON_THE_RUN[] = {"rush_forward_attack", "rush_backward_attack", "rush_left_attack", "rush_right_attack"};
	if (!(m_dwActorControl & AICS_ANY_ATTACKING)) {
		return {};
	}
	if (m_nMoveType == EMT_MOVE_DUCKTRICK && !(m_dwAnimAvailability & AIAA_HASTRICK)) {
		gm->Printf("BREAK BREAK BREAK attack_trick!!!!!!!!!!!!!!!");
	}
	const bool isRushing = m_nMoveType == EMT_MOVE_RUSH || m_nMoveType == EMT_MOVE_RUSHNOHACK;
	if (isRushing && moving && (m_dwAnimAvailability & AIAA_HASRUSHATTACK) && m_nMoveSector >= 1 && m_nMoveSector <= 4) {
		return PlayBothChannels(ON_THE_RUN[m_nMoveSector - 1], true) ? AttackAnswer(earBodyAttack) : AttackAnswer();
	}
	return AnimateGun(true, true);
}

CActor::AttackAnswer CActor::AnimateRocketLauncher() {
	if (!(m_dwAnimAvailability & AIAA_HASPANZER)) {
		return {};
	}
	if (m_dwActorControl & AICS_ANY_ATTACKING) {
		const bool isNew = m_dwActorControl & (AICS_ATTACK1 | AICS_ATTACK2 | AICS_ATTACK3);
		return PlayAttack("attack_pshrek", !isNew) ? earBodyAttack : earNone;
	}
	if (m_dwActorControl & AICS_RELOADING) {
		PlayBothChannels("pshrek_reload", true);
		return earBodyAttack;
	}
	return {};
}

// Targets that lie or duck are struck low. Null when there is no animation.
const char* CActor::ChooseButtAttack() {
	CEntity* enemy = AIR_GetEnemyPtr();
	const bool isLow = (m_dwAnimAvailability & AIAA_HASMELEELOW) && enemy && enemy->GetMonster()->IsBodyLow();
	if (m_nMoveType == EMT_MOVE_ALTERNATIVE) {
		if (isLow && (m_dwAltAttackAnims & ALT_MELEE_LOW)) {
			return "alt_attack_melee_low";
		}
		return m_dwAltAttackAnims & ALT_BUTT_KICK ? "alt_attack_butt_kick" : nullptr;
	}
	StartDelay3();
	if (isLow) {
		return "attack_melee_low";
	}
	return m_pAttackBrain && (m_pAttackBrain->m_dwFlags & ABF_MOVED_WHILE_FIRING) ? "attack_forward_butt_kick" : "attack_butt_kick";
}

CActor::AttackAnswer CActor::AnimateButt() {
	if (!(m_dwActorControl & AICS_ANY_ATTACKING) || !(m_dwAnimAvailability & AIAA_HASBUTTKICK)) {
		return {};
	}
	const char* family = ChooseButtAttack();
	if (!family) {
		return earNone;
	}
	const i32 number = m_dwActorControl & AICS_ATTACKING1 ? 1 : m_dwActorControl & AICS_ATTACKING2 ? 2 : 3;
	if (PlayBothChannels(MakeText("%s%d", family, number).text, true)) {
		HoldTurns();
		return earBodyAttack;
	}
	// It waits until the channels may change.
	return IsAnimChangeAllowed(0) && IsAnimChangeAllowed(HI) ? earNone : earBodyAttack;
}

CActor::AttackAnswer CActor::AnimateByWeapon(bool moving) {
	switch (m_nCurrentWeapon) {
	case EWI_MELEE: return AnimateStrike(AIAA_HASMELEEKICK, "attack_melee_kick");
	case EWI_BLUDGEON: return AnimateStrike(AIAA_HASBLUDGEON, "attack_bludgeon");
	case EWI_BUTTOFWEAPON: return AnimateButt();
	case EWI_MOLOTOV:
	case EWI_GRENADE_M39:
	case EWI_GRENADE_STUN:
	case EWI_BIGGUN_GRENADE: return AnimateThrow();
	case EWI_WALTER:
	case EWI_LUGER:
	case EWI_COLT: return AnimateGun(true, true);
	case EWI_K98:
	case EWI_K98_SNIPER:
	case EWI_SVT40:
	case EWI_SVT40_NO_SNIPER:
	case EWI_B41: return AnimateGun(false, false);
	case EWI_MP40:
	case EWI_STG44:
	case EWI_FG42:
	case EWI_PPSH:
	case EWI_THOMPSON: return AnimateSubmachineGun(moving);
	case EWI_PANZERSHREK: return AnimateRocketLauncher();
	default: return {};
	}
}

CActor::AttackAnswer CActor::AnimateOnRope() {
	if (m_nMoveType != EMT_MOVE_ROPEDOWN) {
		return {};
	}
	if (m_dwActorControl & AICS_ANY_ATTACKING) {
		return PlayBothChannels(GetMoveAnimationName(EMT_MOVE_ROPEDOWN, MAC_ATTACK), true) ? earBodyAttack : earNone;
	}
	PlayBothChannels("reload_rope", true);
	return earBodyAttack;
}

// --- The common rules

EAttackAnimationResult CActor::AnimateCommonAttack(bool moving) {
	if (moving || !(m_dwAnimAvailability & AIAA_HASATTACK1)) {
		m_dwActorControl &= ~AICS_ATTACKING;
		return earNone;
	}
	const char* name = GetMoveAnimationName(m_nMoveType, MAC_ATTACK);
	if (!*name || !PlayAnimation(name, HI, true)) {
		return earNone;
	}
	PlayAnimation(name, 0, true);
	return earBodyAttack;
}

// An actor who began to reload while ducked stays ducked.
EAttackAnimationResult CActor::AnimateReload(i32 previousPosture) {
	const bool isAlternative = m_nMoveType == EMT_MOVE_ALTERNATIVE;
	const bool isDucked = previousPosture ? previousPosture == ARP_DUCKED : (m_dwMonsterFlags & MNF_DUCKED) && !isAlternative;
	if (!isDucked && !isAlternative && !(m_dwAnimAvailability & AIAA_HASRELOAD)) {
		m_dwActorControl &= ~AICS_ATTACKING;
		return earNone;
	}
	PlayBothChannels(isDucked ? "reload_dck" : isAlternative ? "alt_reload" : "reload", true);
	m_nReloadPosture = m_nReportedReloadPosture = isDucked ? ARP_DUCKED : ARP_STANDING;
	return earBodyAttack;
}

static void TellScripts(const CActor& actor, bool begins, i32 posture) {
	CLuaScript::ReloadCheck(actor.dwNumber, begins, posture == ARP_STANDING ? "standed" : "ducked");
}

EAttackAnimationResult CActor::AIU_SetAttackAnimation(bool moving) {
	const i32 previousPosture = std::exchange(m_nReloadPosture, ARP_NONE);
	if (!(m_dwActorControl & AICS_RELOADING) && m_nReportedReloadPosture) {
		TellScripts(*this, false, std::exchange(m_nReportedReloadPosture, ARP_NONE));
	}
	if (!(m_dwActorControl & AICS_ATTACKING)) {
		return earNone;
	}
	moving = moving && !(m_dwActorSettings & AIAP_FULLBODYATTACK);
	AttackAnswer answer = AnimateOnRope();
	if (!answer) {
		answer = AnimateByWeapon(moving);
	}
	if (answer) {
		return *answer;
	}
	if (m_dwActorControl & AICS_ANY_ATTACKING) {
		return AnimateCommonAttack(moving);
	}
	const bool wasReported = m_nReportedReloadPosture;
	const EAttackAnimationResult result = AnimateReload(previousPosture);
	if (m_nReportedReloadPosture && !wasReported) {
		TellScripts(*this, true, m_nReportedReloadPosture);
	}
	return result;
}

// --- The end of an attack

// Guns that go on firing decide by themselves when an attack is over; a strike lasts as long as its animation.
bool CActor::IsAttackAnimationOver(CWeapon* weapon) const {
	const bool isOutOfRange = m_pAttackBrain && (m_pAttackBrain->m_dwFlags & ABF_MUST_TURN);
	const bool hasStopped = weapon && weapon->IsContinuousFire() && !weapon->IsMelee() && !weapon->IsFiring();
	return (m_dwActorState & AISS_STOPATTACK) || isOutOfRange || channels[HI].finished || hasStopped;
}

EAttackAnimationResult CActor::AIU_UpdateAttackAnimation(bool moving) {
	static constexpr f32 HOLD = 0.01f;
	CWeapon* weapon = GetCurrentWeapon();
	const EAttackAnimationResult result = AIU_SetAttackAnimation(moving && !(weapon && weapon->IsMelee()));
	if (result == earNone) {
		if (!(m_dwActorState & AISS_SCRIPTEDMODE)) {
			m_dwActorControl &= ~AICS_ATTACKING;
		}
		return result;
	}
	if (!IsAttackAnimationOver(weapon)) {
		return result;
	}
	const bool holdsPose = weapon && weapon->IsAutomaticFire();
	const bool isReloading = weapon && weapon->IsReloading() && (m_dwActorControl & AICS_RELOADING);
	if (isReloading || (holdsPose && weapon->IsFiring() && (m_dwActorControl & AICS_ATTACKING))) {
		if (holdsPose) {
			m_fAttackHoldTime = g_fAITime + HOLD;
		}
		return result;
	}
	if (m_fAttackHoldTime >= g_fAITime) {
		return result;
	}
	EndAttackAnimation(weapon);
	return earNone;
}

void CActor::EndAttackAnimation(CWeapon* weapon) {
	m_dwActorControl &= ~AICS_ATTACKING;
	AllowAnimChange();
	if (weapon) {
		weapon->EndAttack();
	}
	if (!(m_dwActorState & AISS_STOPATTACK)) {
		Send(NewEventByName("stopaction", EVS_CHANNEL_TWO));
	}
}

const char* GetAttackAnimationResultName(i32 result) {
	static constexpr const char* NAMES[] = {"earNone", "earAttack", "earBodyAttack"};
	return result >= earNone && result <= earBodyAttack ? NAMES[result] : "_unknowAnimationResultName_";
}

bool CActor::HasMeleeAnimations(i32 weapon, i32 variant) {
	if (variant < 0 || variant > 1) {
		return false;
	}
	const auto has = [&](const char* family) { return HasAnimation(MakeText("%s%d", family, variant + 1).text); };
	switch (weapon) {
	case EWI_MELEE: return has("attack_melee_kick");
	case EWI_BLUDGEON: return has("attack_bludgeon");
	case EWI_BUTTOFWEAPON:
		return has("attack_butt_kick") && has("attack_forward_butt_kick") &&
		       (!(m_dwAnimAvailability & AIAA_HASMELEELOW) || has("attack_melee_low")) &&
		       (!(m_dwAltAttackAnims & ALT_BUTT_KICK) || has("alt_attack_butt_kick")) &&
		       (!(m_dwAltAttackAnims & ALT_MELEE_LOW) || has("alt_attack_melee_low"));
	default: return false;
	}
}
