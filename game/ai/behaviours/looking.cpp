// Where an actor looks, how he looks around, and small questions that several behaviours ask.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/entities/traces/trace_request.h"

static constexpr f32 FOREVER = std::numeric_limits<f32>::max();

// --- The look point

// When the actor isn't sure where the enemy is, he looks in turn at the place where he last saw him and, for a shorter time each
// time, at the place where he really is.
void CTAIBaseBehavior::UpdateLookPoint() {
	if (!m_pActor->AIR_LastEnemyActual()) {
		SetState(AIBS_LOOKPOINT, false);
	} else if (m_pActor->AIR_LastEnemyNoDoubt()) {
		LookAtKnownEnemy();
		return;
	} else {
		GuessEnemyPoint();
	}
	LookAtVisibleAlarm();
}

void CTAIBaseBehavior::LookAtPointOrEnemy(const QVec3& point) {
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		LookAtKnownEnemy();
		return;
	}
	SetLookPoint(point);
	LookAtVisibleAlarm();
}

void CTAIBaseBehavior::SetLookPoint(const QVec3& point) {
	m_vLookPoint = point;
	SetState(AIBS_ALARMLOOK, false);
	SetState(AIBS_LOOKPOINT, true);
}

void CTAIBaseBehavior::LookAtKnownEnemy() {
	SetLookPoint(m_pActor->AIR_LastEnemyPos());
	SetState(AIBS_GUESSPHASE, false);
	m_flGuessPhaseTime = 0;
	m_flGuessFactor = 1;
}

void CTAIBaseBehavior::LookAtVisibleAlarm() {
	QVec3 alarm;
	i32 kind;
	if (IsAlarmPointVisible(&alarm, &kind)) {
		SetLookPoint(alarm);
	}
}

void CTAIBaseBehavior::GuessEnemyPoint() {
	static constexpr f32 PHASES = 4, FADING = 0.9f, LEAST = 0.1f; // the first in seconds
	if (g_fAITime > m_flGuessPhaseTime) {
		m_flGuessFactor *= FADING;
		const bool isGuess = !(m_dwState & AIBS_GUESSPHASE);
		SetState(AIBS_GUESSPHASE, isGuess);
		m_flGuessPhaseTime = isGuess                   ? g_fAITime + PHASES * m_flGuessFactor
		                     : m_flGuessFactor > LEAST ? g_fAITime + PHASES * (1 - m_flGuessFactor)
		                                               : FOREVER;
	}
	SetLookPoint(m_dwState & AIBS_GUESSPHASE ? GetRealEnemyPoint() : m_pActor->AIR_LastEnemyPos());
}

QVec3 CTAIBaseBehavior::GetRealEnemyPoint() const {
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy ? enemy->origin : m_pActor->AIR_LastEnemyPos();
}

bool CTAIBaseBehavior::IsAlarmPointVisible(QVec3* point, i32* alarmKind) {
	static constexpr i32 BLOCKS_SIGHT = 0x5F;
	static constexpr f32 MOST_OF_THE_WAY = 0.8f;
	if (!(m_pActor->m_dwActorState & AISS_ALARM) || !m_pActor->AIR_AlarmInFrame(*point, *alarmKind)) {
		return false;
	}
	const TraceResult way = NavTrace(m_pActor->GetEyePosition(), *point, {}, BLOCKS_SIGHT);
	return !way.startSolid && way.fraction >= MOST_OF_THE_WAY;
}

void CTAIBaseBehavior::TurnToVisibleAlarm() {
	static constexpr u32 ALARMS = 1u << eatDamage | 1u << eatSteps | 1u << eatShots | 1u << eatOtherDamage;
	QVec3 alarm;
	i32 kind = eatNone;
	if (IsAlarmPointVisible(&alarm, &kind) && (ALARMS & 1u << kind)) {
		TurnToPoint(alarm, true);
	}
}

// --- Glances at alarms, which become rare while the alarm fades

bool CTAIBaseBehavior::IsAlarmGlanceDue(f32* weight) {
	const f32 left = m_pActor->m_fAlarmExpiry - g_fAITime;
	QVec3 alarm;
	i32 kind;
	f32 lifetime = 0;
	if (left <= 0 || !m_pActor->AIR_AlarmInFrame(alarm, kind) || !GetAlarmTypeInfo(kind, &lifetime, nullptr)) {
		return false;
	}
	const bool isFresh = m_pActor->m_nAlarmType != eatNone && (m_pActor->m_dwActorState & AISS_ALARM);
	*weight = isFresh || left >= lifetime || lifetime <= 0.0001f || left / lifetime > 0.999999f ? 1 : left / lifetime;
	if (m_flAlarmGlanceTime >= g_fAITime && *weight != 1) {
		return false;
	}
	m_flAlarmGlanceTime = g_fAITime + (10 - 9 * *weight) * (1 + RandomShare());
	return true;
}

void CTAIBaseBehavior::LookAround(QVec3* alarmPoint, i32* alarmKind) {
	enum : u32 { FACING, PAUSE, FREE };
	f32 weight = 0;
	const bool hasAlarm = m_pActor->AIR_AlarmInFrame(*alarmPoint, *alarmKind);
	const bool isOver = m_flLookAroundTime < g_fAITime;
	if (m_nLookAroundState == FACING) {
		if (!hasAlarm || isOver) {
			m_flLookAroundTime = g_fAITime + 3 + 2 * RandomShare();
			m_nLookAroundState = PAUSE;
		}
		return;
	}
	const bool isFree = m_nLookAroundState == FREE;
	if (isOver) {
		m_nLookAroundState = FREE;
	}
	if (hasAlarm && IsAlarmGlanceDue(&weight) && (isFree || weight == 1)) {
		m_flLookAroundTime = g_fAITime + std::max(5.0f, weight * weight * (7 + 8 * RandomShare()));
		m_nLookAroundState = FACING;
	}
}

// --- Questions

// Whether the enemy aims at him or close by. He counts as there for a moment longer.
bool CTAIBaseBehavior::IsOnEnemyFireLine() {
	static constexpr f32 AFTERWARDS = 0.5f;
	if (m_dwFireLineFrame == g_nAIFrame) {
		return m_dwState & AIBS_ONFIRELINE;
	}
	m_dwFireLineFrame = g_nAIFrame;
	if (m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE) {
		SetState(AIBS_ONFIRELINE, false);
		return false;
	}
	if (DoesEnemyAimAtMe()) {
		m_flFireLineUntil = g_fAITime + AFTERWARDS;
	}
	const bool isThere = g_fAITime < m_flFireLineUntil;
	SetState(AIBS_ONFIRELINE, isThere);
	return isThere;
}

bool CTAIBaseBehavior::DoesEnemyAimAtMe() const {
	static constexpr i32 SEEN_WELL = 70;
	static constexpr f32 ROOM = 500;
	if (GetVisibilityToEnemy() <= SEEN_WELL) {
		return false;
	}
	const BBox& body = *m_pActor->GetLocalBox();
	const QVec3 half = (body.max - body.min) / 2;
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	const QVec3 way = m_pActor->origin + half - (m_pActor->AIR_LastEnemyPos() + centre);
	const f32 radius = VectorLength(half) + ROOM, distance = VectorLength(way);
	const f32 measured = distance / std::hypot(distance, radius);
	const f32 limit = std::fabs(m_flFireLineCosine) <= 1 ? m_flFireLineCosine : measured;
	return CosineBetween(way, AngleForward(m_pActor->m_EnemyMemory.vFacing)) > limit;
}

bool CTAIBaseBehavior::CanReachEnemyDirectly() {
	static constexpr u32 IN_THE_WAY = 0x10A8820; // types of entities
	static constexpr f32 MOST_OF_THE_WAY = 0.95f;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy && CanWalkStraight(enemy->origin, IN_THE_WAY, MOST_OF_THE_WAY);
}

bool CTAIBaseBehavior::CanLeavePath(const QVec3& target) const {
	static constexpr f32 ALMOST_ALL_THE_WAY = 0.95f; // the place may be close to a wall
	return CanWalkStraight(target, 0, ALMOST_ALL_THE_WAY) && !IsOnLedge(target) && !IsBeyondPit(target);
}

bool CTAIBaseBehavior::CanWalkStraight(const QVec3& to, u32 types, f32 leastFraction) const {
	static constexpr i32 PASSED = 0x44;
	static constexpr f32 STEP = 200, NARROWER = 60;
	BBox body = *m_pActor->GetLocalBox();
	body.min += {NARROWER, 0, NARROWER};
	body.max -= {NARROWER, STEP, NARROWER};
	const QVec3 up = {0, STEP, 0};
	const QVec3 start = m_pActor->origin + up, end = to + up;
	TraceResult way{};
	TraceRequest request{&way, &start, &end, &body, PASSED};
	request.filter.ignored = m_pActor;
	request.filter.typeMask = types;
	SweepTraceOverlap(request);
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return (!way.startSolid && way.fraction >= leastFraction) || (enemy && way.entity == enemy->dwNumber);
}

bool CTAIBaseBehavior::AreActorAndEnemyOnNodes() {
	static constexpr u16 ON_GROUND = 0x1;
	const auto isOn = [](const TNavNode* node, const QVec3& point) { return node && node->IsInRadius(point, node->radius); };
	const TEnemyMemory& enemy = m_pActor->m_EnemyMemory;
	if (m_pActor->HasEnemy() && !(enemy.wFlags & ON_GROUND) && !isOn(enemy.pNode, enemy.vPosition)) {
		return false;
	}
	return (m_pActor->m_dwMonsterFlags & MNF_ON_GROUND) || isOn(m_pActor->GetFrameNode(), m_pActor->origin);
}

// Worth a rush. Without a path the gait decides.
bool CTAIBaseBehavior::IsLongRun() {
	static constexpr f32 SHORT = 5000;
	const i32 gait = m_pActor->CalcMoveType();
	if (gait == EMT_MOVE_RUSH || gait == EMT_MOVE_RUSHNOHACK) {
		return true;
	}
	return m_pPath && m_pPath->m_fTotalLength >= SHORT && !(m_pMoveGoal && m_pMoveGoal->IsInRadius(m_pActor->origin, SHORT));
}

bool CTAIBaseBehavior::IsAttackBlockedTooLong() {
	static constexpr f32 TOO_LONG = 1;
	if (!m_pActor->AIR_LastEnemyTrue() || !(m_pActor->m_pAttackBrain->m_dwFlags & ABF_BLOCKED)) {
		m_flAttackBlockedSince = FOREVER;
		return false;
	}
	m_flAttackBlockedSince = std::min(m_flAttackBlockedSince, g_fAITime);
	return g_fAITime - m_flAttackBlockedSince > TOO_LONG;
}

bool CTAIBaseBehavior::HasDamageAlarm() {
	return m_pActor->m_nAlarmType == eatDamage && (m_pActor->m_dwActorState & AISS_ALARM);
}

const CTAIEnemy* CTAIBaseBehavior::GetEnemyRecord() const {
	const CTAIMaster* master = m_pActor->m_pMaster;
	return master && master->m_Enemies.IsUsed(m_pActor->m_nEnemyRecord) ? &master->m_Enemies[m_pActor->m_nEnemyRecord] : nullptr;
}

QVec3 CTAIBaseBehavior::GetDangerPoint() const {
	CTAIMaster* squad = m_pActor->GetMaster();
	if (!squad) {
		return m_pActor->AIR_LastEnemyPos();
	}
	if (squad->m_EnemyCenter.refreshTime < g_fAITime) {
		squad->UpdateEnemyGroupCenter();
	}
	return squad->m_EnemyCenter.pos;
}

i32 CTAIBaseBehavior::GetVisibilityToEnemy() const {
	const CTAIEnemy* enemy = GetEnemyRecord();
	return enemy && m_pActor->m_nMasterSlot >= 0 ? enemy->m_EVis[m_pActor->m_nMasterSlot] : 0;
}

bool CTAIBaseBehavior::KnowsEnemyPlace() const {
	return m_pActor->AIR_LastEnemyNoDoubt() && !m_pActor->m_EnemyMemory.IsFromSquad();
}

bool CTAIBaseBehavior::IsEnemyAtNode() const {
	static constexpr f32 SAME_HEIGHT = 750;
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	const TNavNode* node = enemy ? enemy->GetFrameNode() : nullptr;
	return node && std::fabs(std::trunc(enemy->origin.y - node->pos.y)) <= SAME_HEIGHT &&
	       (node->IsInRadius(enemy->origin, 2 * f32(node->radius)) || g_pGroundNodes->IsInStraightReach(*enemy, *node));
}

bool CTAIBaseBehavior::IsAttackBusy() {
	return m_pActor->AIR_IsAttackBusy();
}

bool CTAIBaseBehavior::IsEnemyPlayer() const {
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy && enemy->m_dwType == ET_PLAYER;
}

bool CTAIBaseBehavior::IsEnemyLow() const {
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	CMonster* creature = enemy ? enemy->GetMonster() : nullptr;
	return creature && creature->IsBodyLow();
}

bool CTAIBaseBehavior::CanUseWeapon(i32 weapon) const {
	return m_pActor->IsWeaponReady(weapon, 1) || m_pActor->IsWeaponReady(weapon, 2) || m_pActor->IsWeaponReady(weapon, 3);
}

void CTAIBaseBehavior::SetMovePoint(const QVec3& point) {
	m_vMovePoint = point;
	m_flMovePointDistance = std::hypot(point.x - m_pActor->origin.x, point.z - m_pActor->origin.z);
}

// Or passed: then he moves away from it.
bool CTAIBaseBehavior::MovePointApproached(f32 radius) {
	const f32 before = m_flMovePointDistance;
	SetMovePoint(m_vMovePoint);
	return m_flMovePointDistance < radius || m_flMovePointDistance > before + radius / 2;
}

bool CTAIBaseBehavior::CanUseGunAttack() {
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	for (i32 type : {EAT_SUBMACHINE, EAT_RIFLE, EAT_PISTOL}) {
		if (brain.IsTypeReady(type)) {
			return brain.IsTypeEnabled(type);
		}
	}
	return false;
}

bool CTAIBaseBehavior::CanUseGrenadeAttack() {
	const CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	return brain.IsTypeReady(EAT_GRENADE) && brain.IsTypeEnabled(EAT_GRENADE);
}
