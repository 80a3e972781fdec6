// Events that make a soldier at a wall change his state: projectiles, noises, an enemy on the open side, and blocked lines
// of fire.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/cover/cover_fight.h"
#include "game/ai/behaviours/cover/wall_safer.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/parties.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/weapon_traces.h"

static constexpr f32 CLOSE_SHOT = 1500;

// --- Positions relative to the wall

// Above 0 on the side where he shows his right, below 0 on the other side.
f32 CTAIBWallSafer::GetSideOf(const QVec3& point) const {
	const QVec3 way = Normalized(point - m_pActor->origin);
	const QVec3& wall = GetTactic().dir;
	return wall.x * way.z - wall.z * way.x;
}

// Whether the wall doesn't protect him from there.
bool CTAIBWallSafer::IsFarSide(const QVec3& point) const {
	const f32 side = GetSideOf(point);
	return m_nSide == RIGHT ? side < 0 : side > 0;
}

bool CTAIBWallSafer::IsInCone(const QVec3& point) const {
	static constexpr f32 COSINE_45 = 0.7071f;
	const QVec3 way = Normalized(point - m_pActor->origin);
	const QVec3& wall = GetTactic().dir;
	return way.x * wall.x + way.z * wall.z >= COSINE_45;
}

// A grenade flies round the edge, and far enough: up to 45 degrees to his own side.
bool CTAIBWallSafer::IsInThrowSector(const QVec3& point) const {
	static constexpr f32 LEAST = 8000, SECTOR = 45;
	const QVec3 way = point - m_pSaferNode->pos;
	const f32 turn = WrapDegrees(VectorYaw(way) - VectorYaw(GetTactic().dir));
	return VectorLength(way) >= LEAST && (m_nSide == LEFT ? turn <= SECTOR : turn == 0 || turn >= 360 - SECTOR);
}

// Whether he is likely to be noticed from here.
bool CTAIBWallSafer::IsEnemyAround() {
	static constexpr f32 NEAR = 20000, STOREY = 4000;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy && enemy->room == m_pActor->room && Distance(enemy->origin, m_pActor->origin) < NEAR &&
	       std::fabs(std::trunc(enemy->origin.y - m_pActor->origin.y)) < STOREY && IsInCone(enemy->origin);
}

// --- Projectiles

CTAIBWallSafer::Threat CTAIBWallSafer::GetThreat() {
	static constexpr f32 SAFE = 1.5f;
	const i32 index = m_pActor->m_dwActorSettings & AIAP_NOESCAPEPRJ ? -1 : m_pActor->AIR_CheckDangerestProjectile();
	if (index < 0 || index >= DANGER_RECORD_COUNT) {
		return Threat::NONE;
	}
	const TDangerRecord& danger = m_pActor->m_DangerRecords.records[index];
	CEntity* projectile = TEntityRef{danger.nEntity, danger.nUid}.Get();
	const CAIProjectileInfo* info = projectile ? projectile->GetProjectileInfo() : nullptr;
	if (!info) {
		return Threat::NONE;
	}
	if (danger.nKind != EPK_GRENADE1) {
		return Threat::FLEE;
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	if (Distance(danger.vPosition, m_pActor->origin) > SAFE * info->m_fRadius) {
		return Threat::NONE;
	}
	return (m_dwMode & NO_EXIT) || IsInCone(danger.vPosition) ? Threat::STAY : Threat::FLEE;
}

// The wall covers him from a grenade in front of it.
bool CTAIBWallSafer::ReactToProjectile() {
	static constexpr f32 WHILE_HE_FLEES = 1, CAUTION = 2;
	switch (m_eState == THROW_GRENADE ? Threat::NONE : GetThreat()) {
	case Threat::FLEE:
		TakePlace(WHILE_HE_FLEES);
		ChangeState(FLIGHT);
		return true;
	case Threat::STAY:
		if (m_dwMode & MAY_DUCK) {
			m_nPosture = 1;
		}
		if (m_eState != STAY_FROM_WALL) {
			ChangeState(STAY_FROM_WALL);
		}
		m_fCautionTime = std::max(m_fCautionTime, g_fAITime + CAUTION);
		return true;
	default: return false;
	}
}

// --- Whether the place still helps

bool CTAIBWallSafer::IsTacticLost() {
	static constexpr f32 SHOT_AT = 3;
	const i32 tactic = m_bApproachFailed ? -1 : m_pActor->AIR_FindNodeTactic(*m_pSaferNode, nullptr, NTF_WALL_SAFER);
	if (tactic == -1) {
		return true;
	}
	if (tactic != m_nTactic) {
		m_nTactic = tactic;
		ReadTactic();
		ChangeState(STAY_FROM_WALL);
	}
	QVec3 alarm;
	i32 type = eatNone;
	const bool isHit = IsAlarmPointVisible(&alarm, &type) && type == eatDamage && !IsInCone(alarm);
	if (isHit) {
		TakePlace(SHOT_AT);
	}
	return isHit;
}

bool CTAIBWallSafer::CheckExposure() {
	const CEntity* enemy = m_dwMode & (WAIT | NO_EXIT) ? nullptr : m_pActor->AIR_GetEnemyPtr();
	if (!enemy || m_eState == THROW_GRENADE || m_eState == EXIT) {
		return true;
	}
	const bool isLost = IsTacticLost();
	if (isLost && !IsBusy()) {
		return End(ebrNodeNotSafe);
	}
	if (isLost) {
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE | ABF_NO_RELOAD;
		if (!m_pActor->AIR_ProcessReloading()) {
			m_pActor->AIC_CancelAttack();
		}
	}
	return (m_dwMode & BOTH_SIDES) == BOTH_SIDES || CheckOpenSide(IsFarSide(enemy->origin), isLost);
}

// At an edge that covers only one side, he tolerates an enemy on the other side for a moment.
bool CTAIBWallSafer::CheckOpenSide(bool isOpen, bool isLost) {
	static constexpr f32 WHILE_LOST = 1, WHILE_OPEN = 4, SHUNNED = 5;
	if (!isOpen && !isLost) {
		m_fExposedSince = -1;
		return true;
	}
	if (m_fExposedSince <= 0) {
		m_fExposedSince = g_fAITime;
	}
	const f32 since = g_fAITime - m_fExposedSince;
	if (isOpen) {
		return since <= WHILE_OPEN || GiveUpPlace(ebrNodeNotSafe, SHUNNED);
	}
	return since <= WHILE_LOST || End(ebrNodeNotSafe);
}

// --- Noises

bool CTAIBWallSafer::IsEnemyNoise() {
	const CEntity* source = m_pActor->GetLinkedEntity();
	return source && source == m_pActor->AIR_GetEnemyPtr();
}

CTAIBWallSafer::Reaction CTAIBWallSafer::HearFromHiding() {
	static constexpr f32 SETTLED = 0.8f, SHUNNED = 5, CAUTION = 2;
	QVec3 alarm;
	i32 type = eatNone;
	if (!m_pActor->AIR_AlarmInFrame(alarm, type)) {
		return Reaction::NONE;
	}
	const bool isSettled = GetStateTime() > SETTLED;
	bool wantsAttack = false;
	if (type == eatDamage) {
		if (isSettled && !(m_dwMode & NO_EXIT) && Random() % 10 > 7) {
			GiveUpPlace(ebrInflictedDamage, SHUNNED);
			return Reaction::LEAVE;
		}
		m_fCautionTime = g_fAITime + CAUTION * (1 + RandomShare());
		wantsAttack = isSettled;
	} else if (type == eatShots && m_fCautionTime - g_fAITime < CAUTION && GetAimMissDistance(*m_pActor) < CLOSE_SHOT) {
		m_fCautionTime = g_fAITime + 1.5f * (1 + RandomShare());
		wantsAttack = true;
	} else if ((type == eatSteps || type == eatReload) && !m_pActor->AIR_LastEnemyNoDoubt() && IsEnemyNoise()) {
		ChooseSide(alarm);
	}
	if (!wantsAttack || IsBusy()) {
		return Reaction::NONE;
	}
	ChooseAttack();
	return Reaction::ATTACK;
}

// For the other states at the wall. True when he has changed his state.
bool CTAIBWallSafer::ReactToAlarm() {
	QVec3 alarm;
	i32 type = eatNone;
	if (!(m_pActor->m_dwActorState & AISS_ALARM) || m_pActor->AIR_ProcessReloading() || !m_pActor->AIR_AlarmInFrame(alarm, type)) {
		return false;
	}
	if (m_dwMode & WAIT) {
		return ReactWhileWaiting(alarm, type);
	}
	switch (type) {
	case eatShots: return GetAimMissDistance(*m_pActor) < CLOSE_SHOT && HideFromAlarm();
	case eatDamage: return HideFromAlarm();
	case eatSteps:
	case eatReload: return LookAtNoise(alarm);
	default: return false;
	}
}

bool CTAIBWallSafer::ReactWhileWaiting(const QVec3& alarm, i32 type) {
	static constexpr u32 ATTACKS = 1u << eatDamage | 1u << eatShots | 1u << eatBoom, NOISES = 1u << eatSteps | 1u << eatReload;
	CEntity* source = m_pActor->GetLinkedEntity();
	const CMonster* creature = source ? source->GetMonster() : nullptr;
	const bool isHostile = creature && IsEnemyParty(m_pActor->m_nParty, creature->m_nParty);
	if (m_fCautionTime > g_fAITime || !((ATTACKS | (isHostile ? NOISES : 0u)) & 1u << type)) {
		return false;
	}
	m_fCautionTime = g_fAITime + 1.5f;
	ChooseSide(alarm);
	ChangeState(SEE_FROM_WALL);
	return true;
}

bool CTAIBWallSafer::HideFromAlarm() {
	const bool wasCalm = m_fCautionTime <= g_fAITime;
	m_fCautionTime = g_fAITime + 1.5f * (1 + RandomShare());
	return wasCalm && ChangeState(HIDE);
}

// Turns towards an enemy whom he doesn't see, if that requires the other edge.
bool CTAIBWallSafer::LookAtNoise(const QVec3& alarm) {
	static constexpr f32 NEAR = 7000;
	const bool isNearby = m_pActor->AIR_DistToEnemy() < NEAR && !m_pActor->m_EnemyMemory.IsFromSquad();
	if (m_eState == ATTACK_ARM_FROM_WALL || m_eState == SEE_TO_EXPANSE || m_pActor->AIR_LastEnemyTrue() || !IsEnemyNoise() ||
	    (m_pActor->AIR_LastEnemyNoDoubt() && !isNearby)) {
		return false;
	}
	const u32 before = m_nSide;
	ChooseSide(alarm);
	return m_nSide != before && m_eState != SEE_FROM_WALL && ChangeState(SEE_FROM_WALL);
}

// --- An enemy at close quarters

bool CTAIBWallSafer::IsContactNear() {
	static constexpr f32 PAUSE = 0.5f, DETOUR = 1.5f, SAME_HEIGHT = 750;
	const bool isEmpty = m_pActor->IsCurrentWeaponOutOfAmmo();
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy || (m_fNextContactTest > g_fAITime && !isEmpty) || (m_dwMode & NO_EXIT) || m_pActor->m_nMoveType == EMT_MOVE_ROPEDOWN ||
	    m_pActor->AIR_ProcessReloading()) {
		return false;
	}
	m_fNextContactTest = g_fAITime + PAUSE;
	const f32 distance = m_pActor->AIR_DistToEnemy();
	TNavNode *here = m_pActor->GetFrameNode(), *there = enemy->GetFrameNode();
	if (distance >= m_pActor->m_MeleeDistances[isEmpty ? 1 : 0] || !here || !there ||
	    std::fabs(enemy->origin.y - there->pos.y) > SAME_HEIGHT || !m_pActor->AIR_CanMeleeAttack() ||
	    (here != there && !there->IsInRadius(enemy->origin, f32(there->radius)))) {
		return false;
	}
	const f32 way = PathLength(here, there, true);
	return way >= 0 && way <= DETOUR * distance;
}

// --- The line of fire

// Traced five times a second.
CTAIBWallSafer::LineOfFire CTAIBWallSafer::TestLineOfFire() {
	static constexpr f32 KEPT = 0.2f;
	if (g_fAITime >= m_fNextLineTest) {
		m_fNextLineTest = g_fAITime + KEPT;
		m_nLineOfFire = TraceLineOfFire();
	}
	return m_nLineOfFire;
}

// Obstacles near him don't matter, because he leans out past them.
CTAIBWallSafer::LineOfFire CTAIBWallSafer::TraceLineOfFire() {
	static constexpr f32 EYE = 1375, ASIDE = 650, NEAR = 3000, HARDLY = 0.01f;
	static constexpr f32 ABOVE_GROUND = 10; // the feet of who stands are slightly below the floor, which is no obstacle
	if (m_pActor->AIR_LastEnemyTrue()) {
		return LINE_CLEAR;
	}
	const CEntity* enemy = m_pActor->AIR_LastEnemyActual() ? m_pActor->AIR_GetEnemyPtr() : nullptr;
	if (!enemy) {
		return LINE_BLOCKED;
	}
	const QVec3& known = m_pActor->AIR_LastEnemyPos();
	const f32 side = GetSideOf(known);
	if (m_nSide == RIGHT ? side < HARDLY : side > HARDLY) {
		return LINE_CLEAR;
	}
	const QVec3 aside = AngleSideVector(VectorToAngles(GetTactic().dir)) * (m_nSide == LEFT ? -ASIDE : ASIDE);
	QVec3 start = m_pActor->origin + aside + QVec3{0, EYE, 0};
	if (m_eState == ATTACK_FROM_WALL) {
		m_pActor->GetAttackStartPosition(start);
	}
	const QVec3 end = {known.x, enemy->origin.y + ABOVE_GROUND, known.z};
	if (Distance(start, end) <= NEAR) {
		return LINE_CLEAR;
	}
	TraceResult hit;
	WeaponTraceLine(hit, m_pActor, start + Normalized(end - start) * NEAR, end, {});
	if (!hit.startSolid && hit.fraction > 0.999f) {
		return LINE_CLEAR;
	}
	CEntity* obstacle = g_pEM->GetEntityAt(hit.entity);
	const CMonster* creature = obstacle ? obstacle->GetMonster() : nullptr;
	return !creature ? LINE_BLOCKED : IsFriendParty(m_pActor->m_nParty, creature->m_nParty) ? LINE_FRIEND : LINE_CLEAR;
}

// Counts how long the line has been blocked. A friend in the way counts more than a wall that he might pass.
bool CTAIBWallSafer::IsLineBlocked(LineOfFire line, i32 most) {
	static constexpr i32 COUNTS[] = {0, 6, 1};
	static constexpr f32 SHUNNED = 3;
	if (m_dwMode & (WAIT | NO_EXIT)) {
		return false;
	}
	m_nBlockedCount = line == LINE_CLEAR ? 0 : m_nBlockedCount + COUNTS[line];
	if (m_nBlockedCount <= most) {
		return false;
	}
	GiveUpPlace(ebrOnFireLine, SHUNNED);
	return true;
}
