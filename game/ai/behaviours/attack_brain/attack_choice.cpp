// Which attack type is used, and how its weapon comes into the hand.
#include <cmath>
#include <iterator>
#include <limits>

#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon.h"

CAttackBrain::TypeChoice CAttackBrain::ChooseType() {
	const f32 distance = GetTargetDistance();
	if (m_pOwner->m_nAttackType != EAT_UNDEFINED) {
		SelectType(m_pOwner->m_nAttackType);
	} else if (NeedRechoose(distance)) {
		ChooseBestType(distance);
	}
	if (m_nAttackType == EAT_UNDEFINED) {
		return TypeChoice::NONE;
	}
	return EnsureWeapon() ? TypeChoice::READY : TypeChoice::WEAPON_NOT_IN_HAND;
}

f32 CAttackBrain::GetTargetDistance() {
	if (!HasFlags(ABF_TARGET_VALID)) {
		return 0;
	}
	const bool isPoint = m_dwFlags & (ABF_POINT_ONLY | ABF_POINT_SET);
	return Distance(m_pOwner->GetAttackOrigin(), isPoint ? m_vAimPoint : m_pTarget ? m_pTarget->origin : m_pOwner->AIR_LastEnemyPos());
}

// When no type is suitable, the best weapon is chosen.
void CAttackBrain::ChooseBestType(f32 distance) {
	m_dwFlags &= ~ABF_RECHOOSE;
	i32 best = EAT_UNDEFINED, bestScore = -1;
	i32 fallback = EAT_UNDEFINED, fallbackRank = -1;
	for (i32 type = 0; type < EAT_COUNT; type++) {
		if (!IsTypeEnabled(type) || !IsTypeReady(type)) {
			continue;
		}
		i32 score = ScoreType(type, distance);
		if (type == m_nAttackType && m_pOwner->IsHitZoneBoxLow() && score >= GetKeepThreshold()) {
			score = i32(f32(score) * 1.5f);
		}
		if (score > bestScore) {
			best = type;
			bestScore = score;
		}
		const i32 rank = GetWeaponRank(m_aAttackTypes[type].m_nWeaponId);
		if (best == EAT_UNDEFINED && rank > fallbackRank) {
			fallback = type;
			fallbackRank = rank;
		}
	}
	if (best == EAT_UNDEFINED) {
		best = fallback;
		bestScore = fallbackRank;
	}
	m_nTypeScore = bestScore;
	if (best == EAT_UNDEFINED) {
		m_nAttackType = EAT_UNDEFINED;
		return;
	}
	SelectType(best);
	m_fNextTypeChoiceTime = g_fAITime + 1 + 0.5f * RandomShare();
	SetFlags(ABF_CHOSEN_BLIND, !HasFlags(ABF_TARGET_VALID));
}

// A type stays until its weapon is known to be in the right mode, or it could never be used. A lost weapon will never be.
bool CAttackBrain::NeedRechoose(f32 distance) {
	if (m_nAttackType == EAT_UNDEFINED || !m_pOwner->GetWeapon(m_nWeaponId)) {
		return true;
	}
	return (GetCurrentType().m_dwRecordFlags & ARF_MODE_CONFIRMED) &&
	       (HasFlags(ABF_RECHOOSE) || HasFlags(ABF_CHOSEN_BLIND | ABF_TARGET_VALID) || !IsTypeEnabled(m_nAttackType) ||
	        m_fNextTypeChoiceTime < g_fAITime || !IsTypeReady(m_nAttackType) || ScoreType(m_nAttackType, distance) < GetKeepThreshold());
}

// After a strike it tries a different one, if it knows another.
i32 CAttackBrain::GetKeepThreshold() {
	static constexpr i32 NEVER = 101;
	if (IsMeleeAttack(m_nAttackType) && GetCurrentType().m_nShotsSinceSelect != 0 &&
	    IsTypeReady(EAT_MELEE) + IsTypeReady(EAT_POWERMELEE) + IsTypeReady(EAT_BUTTOFWEAPON) >= 2) {
		return NEVER;
	}
	return i32(f32(m_nTypeScore) * 0.4f);
}

void CAttackBrain::SelectType(i32 type) {
	if (type != m_nAttackType) {
		if (m_nAttackType != EAT_UNDEFINED && m_pOwner->m_nAttackType == EAT_UNDEFINED) {
			GetCurrentType().m_fDeselectTime = g_fAITime;
		}
		m_nAttackType = type;
		CAttackTypeInfo& info = GetCurrentType();
		info.m_fSelectTime = g_fAITime;
		info.m_dwRecordFlags &= ~ARF_MODE_CONFIRMED;
		info.m_nShotsSinceSelect = 0;
		info.m_nModeChecks = 0;
		m_nMeleeZoneType = BP_TORSO;
		m_nAimZone = -1;
	}
	m_nWeaponId = GetCurrentType().m_nWeaponId;
}

bool CAttackBrain::EnsureWeapon() {
	if (m_nWeaponId == EWI_TOTAL || m_pOwner->GetCurrentWeaponId() == m_nWeaponId) {
		return m_nWeaponId != EWI_TOTAL;
	}
	if (m_pOwner->IsCurrentWeaponSwitching()) {
		m_pOwner->AIC_SelectWeaponById(m_nWeaponId);
		m_dwFlags &= ~ABF_FLAME_LINGER;
	}
	return false;
}

bool CAttackBrain::EnsureFireMode() {
	CAttackTypeInfo& type = GetCurrentType();
	u32& modes = m_anWeaponModes[type.m_nWeaponId];
	if (type.CheckModeConfirmed(modes)) {
		return true;
	}
	if (m_pOwner->IsCurrentWeaponChangeReady() && type.RequestMode(modes)) {
		m_pOwner->AIC_RequestAttackIfReady(type.GetSwitchMode());
	}
	return false;
}

// --- What the weapons can do

bool CAttackBrain::IsTypeReady(i32 type) const {
	return m_aAttackTypes[type].IsReady(*m_pOwner);
}

i32 CAttackBrain::GetWeaponOfType(i32 type) const {
	return IsTypeReady(type) ? m_aAttackTypes[type].m_nWeaponId : i32(EWI_TOTAL);
}

bool CAttackBrain::IsWeaponEnabled(i32 weapon) const {
	for (i32 type = 0; type < EAT_COUNT; type++) {
		if (m_aAttackTypes[type].m_nWeaponId == weapon && IsTypeEnabled(type)) {
			return true;
		}
	}
	return false;
}

void CAttackBrain::DisableWeaponAttacks(i32 weapon) {
	for (i32 type = 0; type < EAT_COUNT; type++) {
		if (m_aAttackTypes[type].m_nWeaponId == weapon) {
			m_dwEnabledTypes &= ~(1u << type);
		}
	}
}

bool IsSprayWeapon(i32 weapon) {
	return weapon == EWI_MG42 || weapon == EWI_MGDP || weapon == EWI_PHENIX;
}

// --- The attack types that a weapon gives

void CAttackBrain::AddWeaponAttacks(i32 weapon, CWeapon* object) {
	static constexpr i32 TYPES[] = {EAT_NONE,  EAT_UNDEFINED,  EAT_UNDEFINED, EAT_GRENADE,      EAT_PISTOL,
	                                EAT_RIFLE, EAT_SUBMACHINE, EAT_ROCKET,    EAT_FLAMETHROWER, EAT_CANNON};
	const i32 weaponType = object->GetWeaponType();
	if (weaponType == EWT_MELEE) {
		AddMeleeAttacks(weapon, object);
		return;
	}
	i32 type = weaponType >= 0 && weaponType < EWT_NONE ? TYPES[weaponType] : i32(EAT_UNDEFINED);
	if (type == EAT_UNDEFINED) {
		return;
	}
	if (type == EAT_SUBMACHINE && (weapon == EWI_MG42 || weapon == EWI_MGDP || weapon == EWI_BIGGUN)) {
		type = EAT_MACHINEGUN;
	}
	SetWeaponMode(weapon, 0);
	CAttackTypeInfo& info = m_aAttackTypes[type];
	info.Init(type, weapon, {});
	if (type == EAT_GRENADE) {
		info.m_fMaxDistance = GetGrenadeMaxRange(*object, 1);
	} else if (type == EAT_FLAMETHROWER) {
		info.m_fFarDistance = object->GetMaxDist(1) * 0.99f;
	}
}

// The animations that the owner has decide which blows he knows. A rifle butt strikes in its first one; the other two are
// the common blows then.
void CAttackBrain::AddMeleeAttacks(i32 weapon, CWeapon* object) {
	struct Blow {
		i32 type;
		i32 rangeMode;
	};
	static constexpr Blow BUTT_BLOWS[] = {{EAT_BUTTOFWEAPON, 1}, {EAT_MELEE, 1}, {EAT_POWERMELEE, 3}};
	static constexpr Blow BLOWS[] = {{EAT_MELEE, 1}, {EAT_POWERMELEE, 2}};
	const bool isButt = weapon == EWI_BUTTOFWEAPON;
	const Blow* blows = isButt ? BUTT_BLOWS : BLOWS;
	const i32 count = i32(isButt ? std::size(BUTT_BLOWS) : std::size(BLOWS));
	bool isModeSet = isButt;
	if (isButt) {
		SetWeaponMode(weapon, 0);
	}
	for (i32 variant = 0; variant < count; variant++) {
		if (!m_pOwner->HasMeleeAnimations(weapon, variant)) {
			continue;
		}
		if (!isModeSet) {
			SetWeaponMode(weapon, variant); // any mode for the first variant, otherwise only mode 1
			isModeSet = true;
		}
		CAttackTypeInfo& info = m_aAttackTypes[blows[variant].type];
		info.Init(blows[variant].type, weapon, {.fire = variant + 1, .attack = variant + 1});
		info.m_fNearDistance = object->GetMaxDist(blows[variant].rangeMode);
	}
}

// How far a thrown thing can fly.
f32 GetGrenadeMaxRange(CWeapon& weapon, i32 fireMode) {
	const f32 gravity = weapon.GetProjectileGravity(fireMode), speed = weapon.GetProjectileSpeed(fireMode);
	if (std::fabs(gravity) < 1e-6f) {
		return std::numeric_limits<f32>::max();
	}
	return speed <= 0 ? 0 : 1.8f * speed * speed / gravity - 1500;
}
