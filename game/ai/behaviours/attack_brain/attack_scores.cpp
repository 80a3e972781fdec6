// How well each attack type suits the moment: -1 when it can't be used, and 100 for most that suit best.
#include <algorithm>

#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon.h"

static constexpr i32 UNUSABLE = -1, BEST = 100;

bool CAttackBrain::IsPreferred(i32 type) const {
	return m_aAttackTypes[type].m_nWeaponId == m_pOwner->m_nPreferredWeapon;
}

i32 CAttackBrain::ScoreType(i32 type, f32 distance) {
	if (!HasFlags(ABF_TARGET_VALID)) {
		return IsPreferred(type) ? BEST : GetWeaponRank(m_aAttackTypes[type].m_nWeaponId);
	}
	switch (type) {
	case EAT_MELEE:
	case EAT_POWERMELEE: return IsTypeReady(EAT_BUTTOFWEAPON) ? ScoreButt(type, distance) : ScoreMelee(type, distance);
	case EAT_BUTTOFWEAPON: return ScoreButt(type, distance);
	case EAT_GRENADE: return ScoreGrenade(distance);
	case EAT_PISTOL: return IsPreferred(type) ? BEST : 1;
	case EAT_RIFLE:
	case EAT_CANNON:
	case EAT_ZOOMRIFLE:
	case EAT_SUBMACHINE:
	case EAT_MACHINEGUN: return ScoreGun(type, distance);
	case EAT_ROCKET: return ScoreRocket(distance);
	case EAT_FLAMETHROWER: {
		static constexpr f32 NEAREST_FLAME = 1900;
		const bool suits = distance >= NEAREST_FLAME && distance < m_aAttackTypes[type].m_fFarDistance;
		return IsPreferred(type) ? BEST : suits ? 105 : 1;
	}
	default: return 0;
	}
}

// --- Blows: each makes the others more likely

i32 CAttackBrain::ScoreButt(i32 type, f32 distance) {
	const f32 reach = m_aAttackTypes[type].m_fNearDistance;
	i32 score = distance <= reach ? 4 + Random() % 2 : distance <= 1.5f * reach ? 1 + Random() % 2 : 0;
	if (IsPreferred(type)) {
		score = 95 + Random() % 5;
	}
	return type == m_nAttackType ? score / 2 : score;
}

i32 CAttackBrain::ScoreMelee(i32 type, f32 distance) {
	const CAttackTypeInfo& info = m_aAttackTypes[type];
	if (distance > info.m_fNearDistance) {
		return distance > 1.5f * info.m_fNearDistance ? 1 : 2;
	}
	i32 score = IsPreferred(type) ? BEST : 80;
	if (type == m_nAttackType) {
		score -= g_fAITime - info.m_fSelectTime > 4 ? 5 : 0;
		score /= 2;
	} else if (m_nAttackType == EAT_MELEE || m_nAttackType == EAT_POWERMELEE) {
		score--;
	}
	const CAttackTypeInfo& other = m_aAttackTypes[type == EAT_MELEE ? EAT_POWERMELEE : EAT_MELEE];
	return score == BEST && info.m_fSelectTime - other.m_fSelectTime > 10 ? 95 : score;
}

// --- Throws

i32 CAttackBrain::ScoreGrenade(f32 distance) {
	const CAttackTypeInfo& info = m_aAttackTypes[EAT_GRENADE];
	const bool isCurrent = m_nAttackType == EAT_GRENADE;
	const f32 chosenFor = g_fAITime - info.m_fSelectTime;
	if (m_pOwner->HasSecondGun() || g_fAITime < g_afPartyGrenadeTime[m_pOwner->m_nParty]) {
		return UNUSABLE;
	}
	if (isCurrent && ((chosenFor > 8 && info.m_nShotsSinceSelect == 0) || chosenFor > 15 || info.m_nShotsSinceSelect > 4 ||
	                  HasFlags(ABF_FRIEND_BLOCKS))) {
		return UNUSABLE;
	}
	CWeapon* weapon = m_pOwner->GetWeapon(info.m_nWeaponId);
	if (!weapon) {
		return UNUSABLE;
	}
	if (distance > weapon->GetMaxDist(info.GetFireMode())) {
		return 1; // if there is nothing else
	}
	if (distance < info.m_fMinDistance) {
		return UNUSABLE;
	}
	if (IsPreferred(EAT_GRENADE)) {
		return BEST;
	}
	// One now and then, and sooner into a hiding place.
	const bool hasRested = g_fAITime - info.m_fShotTime > 30;
	const f32 pause = g_fAITime - info.m_fDeselectTime;
	const bool isFresh = info.m_nShotsSinceSelect < 1 || !isCurrent;
	i32 score = UNUSABLE;
	if (isFresh && pause > (hasRested ? 10 : 25)) {
		score = 75 + Random() % 10;
	}
	if (isFresh && m_nTargetNodeScore > 10 && pause > (hasRested ? 8 : 10)) {
		score = BEST;
	}
	return score != UNUSABLE && CanThrow() ? score : UNUSABLE;
}

bool CAttackBrain::CanThrow() {
	AimPoints points;
	f32 factor;
	return GetGrenadePoints(points) && TraceZone(EAT_GRENADE, points, 0, &factor) && IsFriendSafe(EAT_GRENADE, points.aim, points.end);
}

// --- Shots

i32 CAttackBrain::ScoreGun(i32 type, f32 distance) {
	// The score at close, good and long distance, and its random part.
	struct Band {
		i32 score, spread;
	};
	struct Gun {
		Band near, good, far;
	};
	static constexpr Gun RIFLE = {{20, 10}, {60, 10}, {15, 5}};
	static constexpr Gun ZOOM_RIFLE = {{5, 1}, {10, 5}, {100, 1}};
	static constexpr Gun AUTOMATIC = {{20, 10}, {60, 10}, {40, 10}};
	static constexpr i32 LEAST = 5;

	const CAttackTypeInfo& info = m_aAttackTypes[type];
	if (IsPreferred(type)) {
		return BEST;
	}
	const bool isRifle = type == EAT_RIFLE || type == EAT_CANNON;
	if (isRifle && info.m_nShotsSinceSelect == 0) {
		return 80;
	}
	if (m_nTargetVisibility <= 0) {
		return LEAST;
	}
	const Gun& gun = isRifle ? RIFLE : type == EAT_ZOOMRIFLE ? ZOOM_RIFLE : AUTOMATIC;
	const bool isFar = type == EAT_ZOOMRIFLE ? distance >= info.m_fFarDistance : distance > info.m_fFarDistance;
	const Band& band = distance < info.m_fNearDistance ? gun.near : isFar ? gun.far : gun.good;
	const i32 score = band.score + Random() % band.spread;
	return std::max(m_nTargetVisibility < 50 ? score / 2 : score, LEAST);
}

i32 CAttackBrain::ScoreRocket(f32 distance) {
	const f32 friendRadius = g_aAttackTypeParams[EAT_ROCKET].m_fFriendRadius;
	const f32 far = m_aAttackTypes[EAT_ROCKET].m_fFarDistance;
	if (distance < 0.7f * friendRadius) {
		return UNUSABLE;
	}
	i32 score = BEST;
	if (distance > far && !IsPreferred(EAT_ROCKET)) {
		const f32 beyond = distance - far;
		score = 80 + (beyond <= 50000 ? i32(20 * (1 - 0.00002f * beyond)) : 0);
	}
	QVec3 point = m_vAimPoint;
	if (m_pTarget) {
		const BBox& body = *m_pTarget->GetLocalBox();
		point = m_pTarget->origin + QVec3{0, 0.6f * (body.max.y - body.min.y), 0};
	} else if (!HasFlags(ABF_POINT_ONLY | ABF_POINT_SET)) {
		return score;
	}
	return IsFriendSafe(EAT_ROCKET, point, point) ? score : 1;
}
