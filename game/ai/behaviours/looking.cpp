// Where an actor looks, and how he looks around.
#include <algorithm>
#include <limits>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"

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
		                                               : std::numeric_limits<f32>::max();
	}
	SetLookPoint(m_dwState & AIBS_GUESSPHASE ? GetRealEnemyPoint() : m_pActor->AIR_LastEnemyPos());
}

QVec3 CTAIBaseBehavior::GetRealEnemyPoint() const {
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return enemy ? enemy->origin : m_pActor->AIR_LastEnemyPos();
}

bool CTAIBaseBehavior::IsAlarmPointVisible(QVec3* point, i32* alarmKind) {
	static constexpr f32 MOST_OF_THE_WAY = 0.8f;
	if (!(m_pActor->m_dwActorState & AISS_ALARM) || !m_pActor->AIR_AlarmInFrame(*point, *alarmKind)) {
		return false;
	}
	const TraceResult way = NavTrace(m_pActor->GetEyePosition(), *point, {}, SIGHT_MASK);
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
