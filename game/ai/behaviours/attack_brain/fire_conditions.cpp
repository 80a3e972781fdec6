// The conditions for each attack type that must be met before the owner pulls the trigger.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"

// The next shot begins a burst.
void CAttackBrain::ResetBurst() {
	m_fBurstToggleTime = 0;
	m_dwFlags &= ~ABF_BURST_ON;
}

bool CAttackBrain::CanFire() {
	const i32 fireMode = GetCurrentType().GetFireMode();
	if (HasFlags(ABF_HOLD_FIRE) || g_fAIMoment <= m_fNextShotTime || !m_pOwner->CanFireWeapon(fireMode)) {
		ResetBurst();
		return false;
	}
	if (HasFlags(ABF_FIRE_AHEAD)) {
		ResetBurst();
		if (m_pOwner->CanRushAttack() && !IsShotAheadSafe()) {
			m_dwFlags &= ~ABF_FIRE_AHEAD; // or he would shoot without looking as soon as he stops
			return false;
		}
		return true;
	}
	f32 distance = 0;
	if (!(IsMeleeAttack(m_nAttackType) ? MayStrike(&distance) : MayShoot(&distance))) {
		return false;
	}
	const bool isSafe = IsBulletAttack(m_nAttackType) ? IsSwingSafe() : IsFriendSafe(m_nAttackType, m_vAimPoint, m_vAimEndPoint);
	if (m_pOwner->GetCurrentWeaponValue(fireMode) < distance || !isSafe) {
		ResetBurst();
		return false;
	}
	return true;
}

// Those who rush an enemy together run into each other's fire, and shoot where their weapons point.
bool CAttackBrain::IsShotAheadSafe() {
	const QVec3 aim = GetPointAhead();
	return IsFriendSafe(m_nAttackType, aim, aim);
}

// In a close fight the weapon often still swings towards the enemy when the shot goes off.
bool CAttackBrain::IsSwingSafe() {
	const QVec3 swing = GetPointAhead() - m_vAimPoint;
	for (const f32 share : {0.0f, 0.5f, 1.0f}) {
		const QVec3 aim = m_vAimPoint + swing * share;
		if (!IsFriendSafe(m_nAttackType, aim, aim)) {
			return false;
		}
	}
	return true;
}

// As far away as the aim.
QVec3 CAttackBrain::GetPointAhead() {
	const QVec3 start = m_pOwner->GetAttackOrigin();
	QVec3 direction;
	m_pOwner->GetShotDirection(direction);
	return start + direction * Distance(start, m_vAimPoint);
}

// --- Blows

// A player who approaches is struck before he arrives.
bool CAttackBrain::MayStrike(f32* distance) {
	static constexpr f32 FACING = 25; // degrees
	static constexpr f32 LONGEST_LUNGE = 2000;
	if (!m_pTarget) {
		ResetBurst();
		return false;
	}
	QVec3 facing;
	m_pOwner->GetForward(facing);
	const f32 turn = WrapDegreesSigned(VectorYaw(m_pTarget->origin - m_pOwner->origin) - VectorYaw(facing));
	if (std::fabs(turn) > FACING) {
		m_dwFlags |= ABF_MUST_TURN;
		return false;
	}
	*distance = Distance(m_pOwner->GetAttackOrigin(), m_vAimPoint);
	if (m_pTarget->m_dwType == ET_PLAYER) {
		const i32 weapon = GetCurrentType().m_nWeaponId, fireMode = GetCurrentType().GetFireMode();
		const f32 duration = m_pOwner->GetWeaponValueA(weapon, fireMode);
		const f32 lunge = m_pOwner->GetEnemyApproachFactor(false) * duration + m_pOwner->GetWeaponValueB(weapon, fireMode);
		*distance -= duration > 1 ? 0 : std::clamp(lunge, 0.0f, LONGEST_LUNGE);
	}
	*distance = std::max(*distance, 0.0f);
	return true;
}

// --- Shots and throws

bool CAttackBrain::MayShoot(f32* distance) {
	static constexpr f32 FIRST_AIMING = 5; // seconds in which a throw must be aimed well
	static constexpr f32 NEAREST_ROCKET = 2000;
	if (m_nAttackType == EAT_NONE || !IsWeaponOnTarget()) {
		return false;
	}
	*distance = Distance(m_pOwner->GetAttackOrigin(), m_vAimPoint);
	switch (m_nAttackType) {
	case EAT_GRENADE: *distance = 0; return g_fAITime - GetCurrentType().m_fSelectTime > FIRST_AIMING || IsHitLikely(2000, 50, 10);
	case EAT_PISTOL: return IsHitLikely(1000, 40, 10);
	case EAT_RIFLE:
	case EAT_ZOOMRIFLE: return IsHitLikely(500, 50, 10);
	case EAT_SUBMACHINE: return IsInBurst() && IsHitLikely(2000, 50, 1);
	case EAT_MACHINEGUN:
	case EAT_CANNON: return IsHitLikely(2000, 50, 1);
	case EAT_ROCKET: return IsHitLikely(1000, 40, 10) && *distance >= NEAREST_ROCKET;
	case EAT_FLAMETHROWER: return IsFlameOnTarget();
	default: return false;
	}
}

bool CAttackBrain::IsWeaponOnTarget() {
	if (m_pOwner->IsAimSwinging() || m_pOwner->GetAimErrorAngle() > ai_aimvsweapondiff.Float()) {
		ResetBurst();
		return false;
	}
	return true;
}

// Whether the chance to hit within the radius is above the minimum plus a random part.
bool CAttackBrain::IsHitLikely(f32 radius, i32 leastChance, i32 spread) {
	return m_pOwner->GetHitChanceAt(m_vAimPoint, radius) > Random() % spread + leastChance;
}

// Bursts and pauses take turns. Warning shots know no pause.
bool CAttackBrain::IsInBurst() {
	if (g_fAITime > m_fBurstToggleTime) {
		const TWeaponFireTiming& timing = g_aWeaponFireTiming[m_nWeaponId];
		const bool begins = !HasFlags(ABF_BURST_ON);
		m_fBurstToggleTime =
			g_fAITime + f32(begins ? RandomFloat(timing.fireMin, timing.fireMax) : RandomFloat(timing.pauseMin, timing.pauseMax));
		SetFlags(ABF_BURST_ON, begins);
	}
	return HasFlags(ABF_BURST_ON) || (m_nAimZone != -1 && VISIBILITY_POINTS[m_nAimZone].nId == BP_SCARE);
}

// The flame goes on for a moment after it has left the target.
bool CAttackBrain::IsFlameOnTarget() {
	static constexpr f32 LINGER = 0.5f;
	const f32 radius = m_pOwner->m_dwType == ET_TECHNICS ? 2500 : 500;
	if (m_pOwner->GetHitChanceAt(m_vAimPoint, radius) >= 50) {
		m_dwFlags &= ~ABF_FLAME_LINGER;
		return true;
	}
	if (!HasFlags(ABF_FLAME_LINGER)) {
		m_dwFlags |= ABF_FLAME_LINGER;
		m_fFlameLingerTime = g_fAITime + LINGER;
		return true;
	}
	return m_fFlameLingerTime >= g_fAITime;
}
