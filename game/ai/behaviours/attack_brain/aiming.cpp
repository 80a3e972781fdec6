// Where the attack brain aims: at a part of the target's body that is visible, suitable for the weapon, and not blocked.
#include <cmath>
#include <utility>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon.h"

// How much each attack type likes the parts of a body, in the order of VISIBILITY_POINTS; -1 for never.
static constexpr f32 ZONE_WEIGHTS[EAT_COUNT][BP_UNDEFINED] = {
	// base, head, torso, hands, legs, scare
	{5, 15, 40, 10, 10, 15, 15, -1},  // none
	{1, 40, 40, 1, 1, 1, 1, -1},      // melee
	{1, 40, 40, 1, 1, 1, 1, -1},      // powermelee
	{40, 15, 15, 10, 10, 15, 15, -1}, // grenade
	{5, 15, 40, 10, 10, 15, 15, -1},  // pistol
	{5, 15, 40, 10, 10, 15, 15, -1},  // rifle
	{5, 15, 40, 10, 10, 15, 15, -1},  // zoomrifle
	{5, 15, 40, 10, 10, 15, 15, 100}, // submachine
	{5, 15, 40, 10, 10, 5, 5, -1},    // machinegun
	{5, 5, 5, 5, 5, 40, 40, -1},      // rocket
	{5, 1, 1, 1, 1, 15, 15, -1},      // flamethrower
	{40, 10, 10, 10, 10, 10, 10, -1}, // cannon
	{1, 40, 40, 1, 1, 1, 1, -1},      // buttofweapon
};

void CAttackBrain::SetAimPoints(const AimPoints& points) {
	m_vAimPoint = points.aim;
	m_vAimMidPoint = points.mid;
	m_vAimEndPoint = points.end;
}

// False when there is nothing to aim at.
bool CAttackBrain::ComputeAim() {
	if (HasFlags(ABF_FIRE_AHEAD)) {
		if (!HasFlags(ABF_POINT_SET)) {
			AimAhead();
		}
		return true;
	}
	const bool isPointAlone = HasFlags(ABF_POINT_ONLY);
	if (!isPointAlone || (m_pTarget && m_pTarget->m_nUID == m_nTargetUid)) {
		if (NeedNewZone()) {
			ChooseZone();
		}
		if (m_nAimZoneType != BP_UNDEFINED) {
			const bool needsRest = m_nAttackType == EAT_RIFLE || m_nAttackType == EAT_ZOOMRIFLE;
			if (needsRest && !m_pOwner->IsFreeForForcedAnimation()) {
				return false;
			}
			m_dwFlags |= ABF_AIM_VALID;
			return true;
		}
		if (!isPointAlone) {
			return false;
		}
	}
	m_dwFlags |= ABF_AIM_VALID;
	SetAimPoints({m_vAimPoint, m_vAimPoint, m_vAimPoint});
	m_nZoneClearShare = 100;
	return true;
}

void CAttackBrain::AimAhead() {
	static constexpr f32 AHEAD = 3000;
	QVec3 point;
	m_pOwner->GetAttackStartPosition(point);
	point += AHEAD * AngleForward(m_pOwner->angles);
	if (CEntity* enemy = m_pOwner->AIR_GetEnemyPtr()) {
		m_pOwner->ForwardToTargetOrigin(point, enemy, BP_TORSO, 1);
	}
	m_dwFlags |= ABF_AIM_VALID;
	SetAimPoints({point, point, point});
	m_nZoneClearShare = 100;
}

// --- The zones. A trace costs much, so only those are traced that would win.

bool CAttackBrain::NeedNewZone() {
	static constexpr f32 SPRAYING = 7; // seconds without a sight of the enemy
	if (IsSprayWeapon(m_pOwner->GetCurrentWeaponId()) && !m_pOwner->AIR_LastEnemyTrue() && m_pOwner->AIR_LastEnemyActual() &&
	    g_fAITime - m_pOwner->GetEnemySightTime() < SPRAYING) {
		return false;
	}
	if (m_nAimZone == -1 || !m_pTarget) {
		return true;
	}
	AimPoints points;
	f32 factor;
	if (!GetZoneAimPoint(m_nAimZone, points) || !TraceZone(m_nAttackType, points, m_nAimZone, &factor)) {
		m_dwVisibleZones &= ~VISIBILITY_POINTS[m_nAimZone].dwMask;
		return true;
	}
	if (0.8f * m_fZoneScore > ScoreZone(m_nAimZone, points.aim, false) * factor) {
		return true;
	}
	SetAimPoints(points);
	return false;
}

void CAttackBrain::ChooseZone() {
	const i32 oldZone = std::exchange(m_nAimZone, -1);
	const f32 oldScore = std::exchange(m_fZoneScore, 0.0f);
	m_nZoneClearShare = 0;
	if (!m_pTarget) {
		return;
	}
	i32 candidates = 0, clear = 0;
	i32 row = -1;
	for (m_pTarget->NextTargetPoint(&row); row != -1; m_pTarget->NextTargetPoint(&row)) {
		AimPoints points;
		if (!GetZoneAimPoint(row, points)) {
			continue;
		}
		const f32 score = ScoreZone(row, points.aim, true);
		if (score <= m_fZoneScore) {
			continue;
		}
		candidates++;
		f32 factor;
		if (TraceZone(m_nAttackType, points, row, &factor)) {
			clear++;
			m_fZoneScore = score * factor;
			m_nAimZone = row;
			SetAimPoints(points);
		}
	}
	m_nZoneClearShare = candidates > 0 ? clear * 100 / candidates : 0;
	if (m_nAimZone != -1) {
		m_nAimZoneType = u32(VISIBILITY_POINTS[m_nAimZone].nId);
		m_dwFlags |= ABF_ZONE_CHOSEN;
	} else if (m_pOwner->AIR_LastEnemyTrue()) {
		m_dwFlags |= ABF_BLOCKED;
		if (IsSprayWeapon(m_pOwner->GetCurrentWeaponId())) {
			m_nAimZone = oldZone;
			m_fZoneScore = oldScore;
		} else {
			m_nAimZoneType = BP_UNDEFINED;
		}
	} else {
		m_nAimZoneType = BP_UNDEFINED;
	}
	if (m_nAimZoneType != BP_SCARE) {
		m_dwFlags &= ~ABF_NEW_AIM;
	}
}

// -1 for never. The keep rule favours the kind of zone at which it aims already.
f32 CAttackBrain::ScoreZone(i32 row, const QVec3& point, bool keepRule) {
	const u32 zone = u32(VISIBILITY_POINTS[row].nId);
	if (IsMeleeAttack(m_nAttackType)) {
		CMonster* target = m_pTarget->GetMonster();
		if (zone != m_nMeleeZoneType && target && target->IsBodyLow()) {
			return -1;
		}
	} else if (!m_pOwner->IsAimPitchInLimits(point)) {
		return -1;
	}
	const f32 weight = ZONE_WEIGHTS[m_nAttackType][row];
	if (weight < 0 || (zone == BP_SCARE && !HasFlags(ABF_NEW_AIM)) || (m_nAimMode == 2 && !m_pOwner->IsPointInTopLimit(point))) {
		return -1;
	}
	const f32 least = keepRule && zone == m_nAimZoneType ? 0.75f : 0.9f;
	return m_pOwner->GetPitchFactor(point) * f32(RandomFloat(least * weight, weight));
}

// --- The point in a zone

bool CAttackBrain::GetZoneAimPoint(i32 row, AimPoints& points) {
	static constexpr f32 STRIKE_HEIGHT = 300; // how far a blow reaches up and down
	const TVisibilityPoint& zone = VISIBILITY_POINTS[row];
	if (m_nAttackType == EAT_GRENADE) {
		const bool suits = zone.nId == BP_TORSO || m_aAttackTypes[EAT_GRENADE].m_nWeaponId == EWI_BIGGUN_GRENADE;
		return suits && GetGrenadePoints(points);
	}
	if (m_nAttackType == EAT_NONE || !(m_dwVisibleZones & zone.dwMask)) {
		return false;
	}
	QVec3& point = points.aim;
	const bool isMelee = IsMeleeAttack(m_nAttackType);
	m_pOwner->ForwardToTargetOrigin(point, m_pTarget, zone.nId, isMelee ? 0 : 1);
	if (isMelee) {
		QVec3 strike;
		m_pOwner->GetMeleeOrigin(strike);
		if (std::fabs(strike.y - point.y) < STRIKE_HEIGHT) {
			point.y = strike.y;
		}
	} else if (m_nAttackType == EAT_SUBMACHINE && zone.nId == BP_SCARE) {
		WalkScarePoint(point);
	} else {
		if (m_nAttackType == EAT_FLAMETHROWER) {
			SweepFlame(point);
		}
		AddLead(point);
	}
	points.mid = points.end = point;
	return m_nAttackType != EAT_ROCKET || SolveThrow(EAT_ROCKET, points, true);
}

// Aims ahead of a target that moves. The offset follows the target's movement slowly.
void CAttackBrain::AddLead(QVec3& point) {
	static constexpr u32 LED_TYPES = ET_TRIGGER | ET_ACTOR | ET_PLAYER | ET_BULLET | ET_PROJECTILE | ET_SWITCH | ET_TECHNICS | ET_CUSTOM |
	                                 ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC | ET_RAGDOLL | ET_SCRIPTEDACTOR | ET_PHYSICGRENADE |
	                                 ET_PHYSICITEM | ET_PHYSICFETISH;
	static constexpr f32 KEPT = 0.93f;
	const CAttackTypeParams& params = g_aAttackTypeParams[m_nAttackType];
	const f32 time = GetLeadTime(point);
	if (time <= 0 || !(m_pTarget->m_dwType & LED_TYPES)) {
		m_vLeadOffset = {};
		return;
	}
	const f32 scale = f32(RandomFloat(params.m_fLeadScaleMin, params.m_fLeadScaleMax));
	QVec3 velocity = m_pTarget->m_vVelocity;
	const CMonster* monster = m_pTarget->GetMonster();
	if (m_pTarget->m_dwType != ET_TECHNICS && !(monster && (monster->m_dwMonsterFlags & MNF_ON_GROUND))) {
		velocity.y = 0;
	}
	m_vLeadOffset = m_vLeadOffset * KEPT + velocity * (time * scale * (1 - KEPT));
	point += m_vLeadOffset;
}

// How long the target moves on until the shot is there; 0 when that doesn't matter.
f32 CAttackBrain::GetLeadTime(const QVec3& point) {
	const CAttackTypeParams& params = g_aAttackTypeParams[m_nAttackType];
	if (params.m_fLeadScaleMin == 0 && params.m_fLeadScaleMax == 0) {
		return 0;
	}
	if (params.m_fLeadTime > 0) {
		return params.m_fLeadTime;
	}
	CWeapon* weapon = m_pOwner->GetWeapon(GetCurrentType().m_nWeaponId);
	const f32 speed = weapon ? weapon->GetProjectileSpeed(GetCurrentType().GetFireMode()) : 0;
	return speed > 0.0001f ? Distance(m_pOwner->GetAttackOrigin(), point) / speed : 0;
}

// A flamethrower covers both sides of the target.
void CAttackBrain::SweepFlame(QVec3& point) {
	const CAttackTypeParams& params = g_aAttackTypeParams[m_nAttackType];
	if (params.m_fSweepAmplitude < 0.00001f || (m_pOwner->m_dwMonsterFlags & MNF_NO_FLAMETHROWER_SCATTER)) {
		return;
	}
	const QVec3 start = m_pOwner->GetAttackOrigin();
	QEuler direction = VectorToAngles(point - start);
	direction.heading += params.m_fSweepAmplitude * std::sin(params.m_fSweepRate * g_fAITime);
	point = start + AngleForward(direction) * Distance(start, point);
}

// The first burst of a far shooter is a warning: it begins in front of the target and walks up to it.
void CAttackBrain::WalkScarePoint(QVec3& point) {
	static constexpr f32 HIGHEST = 500; // above the shooter
	if (m_fScareEndTime >= 0) {
		const f32 left = m_fScareEndTime - g_fAITime;
		if (left <= 0) {
			m_dwFlags &= ~ABF_NEW_AIM;
			return;
		}
		m_vScarePoint += Normalized(Horizontal(point - m_vScarePoint)) * (m_fScareSpeed * g_fAIFrameTime);
		m_fScareSpeed = Distance(m_vScarePoint, point) / left;
		point = m_vScarePoint;
		return;
	}
	const QVec3 toOwner = m_pOwner->origin - point;
	if (VectorLength(toOwner) < 1.2f * ai_scare_distance.Float() || -toOwner.y > HIGHEST) {
		m_dwFlags &= ~ABF_NEW_AIM;
		return;
	}
	m_fScareEndTime = g_fAITime + ai_scare_time.Float();
	m_vScarePoint = point + Normalized(Horizontal(toOwner)) * ai_scare_distance.Float();
	m_fScareSpeed = ai_scare_distance.Float() / ai_scare_time.Float();
	point = m_vScarePoint;
}
