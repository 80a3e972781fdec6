// How an actor uses its weapon.
//
// Behaviours and the attack brain only request attacks and reloads (AICS_ATTACK1 and so on), again in every frame. Once in
// a frame AIU_UpdateAttack passes these requests to the weapon as if they were buttons. A running attack stays marked
// (AICS_ATTACKING1 ...) until the weapon or the animation has finished it.
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/attack_types.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/ai_cvars.h"
#include "game/core/profile_section.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

// --- Once a frame

// The button that the weapon feels; a reload wins.
static u32 GetWeaponButton(u32 control) {
	static constexpr struct {
		u32 wish, button;
	} BUTTONS[] = {{AICS_RELOAD, UB_RELOAD}, {AICS_ATTACK1, UB_FIRE}, {AICS_ATTACK2, UB_MODE}, {AICS_ATTACK3, UB_KNIFE}};
	for (const auto& [wish, button] : BUTTONS) {
		if (control & wish) {
			return button;
		}
	}
	return 0;
}

void CActor::AIU_UpdateAttack(bool isAlive) {
	const ProfileSection section("CActor::AIU_UpdateAttack");
	CWeapon* weapon = GetCurrentWeapon();
	if (!isAlive) {
		if (weapon) {
			weapon->Update();
		}
		return;
	}
	m_vSwayAngles += m_vSwayRates * g_fAIFrameTime;
	if (m_dwActorControl & AICS_PAIN) {
		m_dwActorControl &= ~AICS_REQUESTS;
	}
	if (!weapon) {
		m_dwActorControl &= ~(AICS_REQUESTS | AICS_ATTACKING);
		return;
	}
	const u32 button = GetWeaponButton(m_dwActorControl);
	// The weapon has begun to reload by itself.
	if (weapon->IsReloading() && !(m_dwActorControl & AICS_RELOADING)) {
		m_dwActorControl = (m_dwActorControl & ~AICS_ATTACKING) | AICS_RELOADING;
	}
	if ((m_dwAnimAvailability & AIAA_HASRUSHATTACK) && CalcMoveType() == EMT_MOVE_RUSH) {
		weapon->SetClipAmmoOrFill(-1);
	}
	weapon->m_nTarget = {m_nEnemyIndex, m_nEnemyUID};
	const bool wasTakenOut = weapon->GetState() == EWST_ACTIVATING;
	weapon->OnInput(u32(m_nPrevWeaponInput), button);
	// After a throw the hand is empty, until the next grenade is there.
	if (wasTakenOut && weapon->GetState() != EWST_ACTIVATING) {
		m_dwHiddenWeapons &= ~((1u << m_nCurrentWeapon) & HAND_GRENADES);
	}
	m_nPrevWeaponInput = i32(button);
}

// --- Wishes

void CActor::AIC_RequestAttack(i32 mode) {
	m_dwActorControl &= ~AICS_ANY_ATTACKING;
	if (mode >= 1 && mode <= 3) {
		m_dwActorControl |= (AICS_ATTACKING1 | AICS_ATTACK1) << (mode - 1);
	}
}

void CActor::AIC_RequestAttackIfReady(i32 mode) {
	if (mode >= 1 && mode <= 3 && IsCurrentWeaponChangeReady()) {
		m_dwActorControl |= AICS_ATTACK1 << (mode - 1);
	}
}

void CActor::AIC_CancelAttack() {
	if (CWeapon* weapon = GetCurrentWeapon()) {
		weapon->StopAction();
	}
	m_dwActorControl &= ~(AICS_REQUESTS | AICS_ATTACKING);
}

void CActor::AIC_SelectWeaponById(i32 weapon) {
	if (GetWeapon(weapon) && g_pWeaponMgr) {
		SelectWeapon(g_pWeaponMgr->GetWeaponSlot(weapon));
	}
}

void CActor::DisableContactAttack(f32 seconds) {
	static constexpr f32 USUAL = 5;
	m_fContactAttackBlock = g_fAITime + (seconds > 0 ? seconds : USUAL);
}

// --- Whether it may

// On a rope one hand is enough for some weapons only.
bool CActor::IsWeaponReady(i32 weapon, i32 fireMode) {
	const bool isForRope = weapon == EWI_ITHACA37 || (weapon >= EWI_MP40 && weapon <= EWI_MGDP);
	return (isForRope || CalcMoveType() != EMT_MOVE_ROPEDOWN) && CMonster::IsWeaponReady(weapon, fireMode);
}

bool CActor::CanFireWeapon(i32 fireMode) {
	CWeapon* weapon = GetCurrentWeapon();
	if ((m_dwActorControl & (AICS_WAKEUP | AICS_SLEEP | AICS_RELOADING)) || g_fAITime < m_fDuckChangeTime || !weapon) {
		return false;
	}
	const bool goesOn = weapon->IsAutomaticFire(), isAttacking = m_dwActorControl & AICS_ATTACKING;
	return (goesOn || !isAttacking) && weapon->CanStartAttack(fireMode) && (IsAnimChangeAllowed(1) || (goesOn && isAttacking));
}

bool CActor::IsCurrentWeaponChangeReady() {
	return !GetCurrentWeapon() || (!(m_dwActorControl & AICS_ATTACKING) && CMonster::IsCurrentWeaponChangeReady());
}

bool CActor::IsCurrentWeaponSwitching() {
	return !GetCurrentWeapon() || (!(m_dwActorControl & AICS_ATTACKING) && CMonster::IsCurrentWeaponSwitching());
}

// After walking with a gun, he needs a moment to raise it.
bool CActor::CanAttackAfterMove() {
	const i32 moveType = CalcMoveType();
	CWeapon* weapon = GetCurrentWeapon();
	const bool isStriking = weapon && weapon->GetWeaponType() == EWT_MELEE;
	return (moveType < EMT_MOVE_WALK || moveType > EMT_MOVE_EXACTRUN || isStriking) && m_fAttackAfterMoveTime < g_fAITime;
}

// Whether it could fire on the run now.
bool CActor::CanRushAttack() {
	const i32 moveType = CalcMoveType();
	const bool isRushing = moveType == EMT_MOVE_RUSH || moveType == EMT_MOVE_RUSHNOHACK;
	const bool hasDirection = m_nMoveSector == 1 || (m_nMoveSector != 0 && IsMoving());
	return AIR_LastEnemyActual() && isRushing && (m_dwAnimAvailability & AIAA_HASRUSHATTACK) && m_nCurrentWeapon >= EWI_MP40 &&
	       m_nCurrentWeapon <= EWI_THOMPSON && hasDirection && IsAnimChangeAllowed(1);
}

bool CActor::IsAtWall() const {
	return m_nMoveType == EMT_MOVE_WALLATTACK || m_nMoveType == EMT_MOVE_WALLARMATTACK;
}

bool CActor::IsThrowingAtWall() {
	return IsAtWall() && m_nCurrentWeapon >= EWI_MOLOTOV && m_nCurrentWeapon <= EWI_GRENADE_STUN;
}

bool CActor::IsCurrentWeaponStateHigh() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && weapon->IsJammed();
}

bool CActor::IsCurrentWeaponReady() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && weapon->IsReady();
}

f32 CActor::GetHitChanceFactor() {
	return m_dwActorControl & AICS_PRECISEFIRE ? ai_weapon_spread_factor.Float() : 1;
}

// --- Questions of behaviours and of the brain file's facts

bool CActor::AIR_IsAttackBusy() {
	CWeapon* weapon = GetCurrentWeapon();
	const bool wantsReload = m_pAttackBrain && (m_pAttackBrain->m_dwFlags & ABF_RELOAD_WANTED);
	return wantsReload || (weapon && (weapon->IsOutOfAmmo() || (weapon->GetState() & (EWST_RELOADING | EWST_RELOADING_INITIAL))));
}

bool CActor::AIR_ProcessAttacking() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && (!weapon->IsAttackFinished() || (m_dwActorControl & AICS_ANY_ATTACKING));
}

bool CActor::AIR_ProcessReloading() {
	CWeapon* weapon = GetCurrentWeapon();
	return weapon && (weapon->IsReloading() || (m_dwActorControl & AICS_RELOADING));
}

bool CActor::AIR_IsAttackBlockedBySomeThings() {
	return m_pAttackBrain && (m_pAttackBrain->m_dwFlags & ABF_BLOCKED);
}

bool CActor::AIR_CanMeleeAttack() {
	const bool fights = m_nAttackType == EAT_MELEE || m_nAttackType == EAT_POWERMELEE || m_nAttackType == EAT_BUTTOFWEAPON ||
	                    m_nAttackType == EAT_UNDEFINED;
	return fights && m_pAttackBrain &&
	       (m_pAttackBrain->IsTypeReady(EAT_MELEE) || m_pAttackBrain->IsTypeReady(EAT_POWERMELEE) ||
	        m_pAttackBrain->IsTypeReady(EAT_BUTTOFWEAPON));
}

// How easily the enemy can be hit, according to an estimate that is at most two seconds old.
i32 CActor::AIR_EstimateEnemyShotable() {
	static constexpr f32 KEPT = 2;
	if (!m_pAttackBrain) {
		return 0;
	}
	if (m_pAttackBrain->m_nZoneClearShare != 0) {
		m_nShotableTarget = m_pAttackBrain->m_nZoneClearShare;
		m_fShotableTime = g_fAITime + KEPT;
	} else if (m_fShotableTime <= g_fAITime) {
		m_nShotableTarget = 0;
	}
	return m_nShotableTarget;
}

// 100 for an enemy beside the actor, and 0 for one out of reach.
f32 CActor::AIR_EstimateAttackRange() {
	static constexpr f32 NO_RANGE = 0.00001f;
	CEntity* enemy = AIR_GetEnemyPtr();
	if (!enemy) {
		return 0;
	}
	const f32 range = GetCurrentWeaponValue(1);
	if (range < NO_RANGE) {
		return 100;
	}
	const BBox& box = *enemy->GetLocalBox();
	const bool hasAim = m_pAttackBrain && (m_pAttackBrain->m_dwFlags & ABF_AIM_VALID);
	const QVec3 target = hasAim ? m_pAttackBrain->m_vAimPoint : enemy->origin + QVec3{0, (box.max.y - box.min.y) / 2, 0};
	return std::max(1 - Distance(GetAttackOrigin(), target) / range, 0.0f) * 100;
}

void CActor::SetAttackType(i32 type) {
	if (type == EAT_UNDEFINED || !m_pAttackBrain) {
		SetPreferredWeaponID(EWI_TOTAL);
		return;
	}
	if (type < 0 || type >= EAT_COUNT || !m_pAttackBrain->IsTypeReady(type)) {
		gm->Warning(0x10, "Attack type '%s' not exist !!!", GetAttackTypeName(type));
	}
	SetPreferredWeaponID(m_pAttackBrain->GetWeaponOfType(type));
}
