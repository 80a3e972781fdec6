// How a standing actor looks around, and where he steps when something flies at him.
//
// A glance begins with ResetMoveState. An actor with an enemy looks where that enemy may be, and then where he last was.
// Otherwise he turns to the open side of his cover and sweeps his eyes around. Each glance that finds nobody shortens the
// next pause.
#include <algorithm>
#include <cmath>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

// Values of m_eGlanceState, as files hold them.
enum GlanceState : u32 { GLS_NONE, GLS_CHOOSE, GLS_SWEEP, GLS_TO_COVER_SIDE, GLS_AT_ENEMY, GLS_AT_MEMORY };

void CTAIBaseBehavior::ResetMoveState() {
	m_nJumpRun = 0;
	m_eGlanceState = m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE ? GLS_CHOOSE : GLS_AT_ENEMY;
	m_flNoNodeSince = -1;
	m_flStopDeadline = std::numeric_limits<f32>::max();
	m_flGlanceTime = -1;
}

void CTAIBaseBehavior::SetGlancePause(f32 seconds) {
	m_flGlanceTime = g_fAITime + seconds;
}

// True when there is no need to glance on: the enemy is seen, or nothing can be seen from this node.
bool CTAIBaseBehavior::GlanceAround() {
	m_pActor->AIC_StopMove();
	const bool seesEnemy = m_pActor->AIR_LastEnemyTrue();
	switch (m_eGlanceState) {
	case GLS_AT_ENEMY: return GlanceAtEnemy(seesEnemy);
	case GLS_AT_MEMORY: return GlanceAtMemory(seesEnemy);
	case GLS_CHOOSE: return ChooseGlance();
	case GLS_TO_COVER_SIDE: return TurnToCoverSide(seesEnemy);
	case GLS_SWEEP: return SweepGlance(seesEnemy);
	default: return false;
	}
}

bool CTAIBaseBehavior::GlanceOn() {
	if (m_eGlanceState != GLS_NONE) {
		GlanceAround();
	} else if (m_pActor->AIR_LastEnemyTrue()) {
		m_nGlanceCount = 0;
		m_nGoalRetries = 2;
	}
	return m_eGlanceState != GLS_NONE;
}

// Returns whether the enemy was seen.
bool CTAIBaseBehavior::EndGlance(bool seesEnemy, f32 leastPause) {
	const f32 pause = m_flGlanceInterval * (0.875f + 0.25f * RandomShare());
	m_pActor->AIC_SetAimPitch(0);
	m_eGlanceState = GLS_NONE;
	m_nGlanceCount = seesEnemy ? 0 : m_nGlanceCount + 1;
	SetGlancePause(seesEnemy ? pause : std::max(leastPause, pause - 2 * f32(m_nGlanceCount)));
	return seesEnemy;
}

void CTAIBaseBehavior::Face(const QVec3& point) {
	TurnTo(point);
	m_pActor->AIC_SetAimPitch(m_pActor->AIR_PitchToPoint(point));
}

bool CTAIBaseBehavior::GlanceAtEnemy(bool seesEnemy) {
	if (seesEnemy) {
		EndGlance(true, 0);
		SetGlancePause(m_flGlanceInterval - 2 + 4 * RandomShare());
		return true;
	}
	if (m_flGlanceTime < 0) {
		SetGlancePause(GetFullTurnTime() / 2);
		m_vLookPoint = GetRealEnemyPoint();
	}
	if (g_fAITime <= m_flGlanceTime) {
		Face(m_vLookPoint);
	} else {
		m_eGlanceState = GLS_AT_MEMORY;
		m_flGlanceTime = -1;
	}
	return false;
}

bool CTAIBaseBehavior::GlanceAtMemory(bool seesEnemy) {
	static constexpr f32 LEAST_PAUSE = 2;
	if (seesEnemy) {
		return EndGlance(true, LEAST_PAUSE);
	}
	bool lasts = g_fAITime <= m_flGlanceTime;
	if (m_flGlanceTime < 0) {
		i32 kind;
		m_vLookPoint = m_pActor->AIR_LastEnemyPos();
		lasts = m_pActor->AIR_AlarmInFrame(m_vLookPoint, kind);
		SetGlancePause(GetFullTurnTime() / 2);
	}
	if (!lasts) {
		return EndGlance(false, LEAST_PAUSE);
	}
	Face(m_vLookPoint);
	return false;
}

bool CTAIBaseBehavior::ChooseGlance() {
	static constexpr u32 WALL_ONLY = NTF_SAFERS | NTF_DUCK;
	const TNavNode* node = m_pActor->GetFrameNode();
	const i32 tactics = node ? node->tacticCount : 0;
	if (tactics >= 2) {
		SetGlancePause(4 + 3 * RandomShare());
		m_eGlanceState = GLS_NONE;
		return true;
	}
	const f32 legs = m_pActor->m_LegsYaw.current;
	const TNavTactic* tactic = tactics == 1 ? &node->tactics[0] : nullptr;
	const bool hasSide = tactic && (tactic->flags & NTF_SAFERS) && !(tactic->flags & NTF_DUCK);
	if (hasSide) {
		const f32 cover = VectorYaw(tactic->dir);
		const auto turnTo = [legs](f32 yaw) { return std::fabs(WrapDegreesSigned(yaw - legs)); };
		const bool isLeft = turnTo(cover + 90) < turnTo(cover - 90);
		m_eGlanceState = GLS_TO_COVER_SIDE;
		m_flGlanceYaw = WrapDegrees(isLeft ? cover + 90 : cover - 90);
		m_flGlanceBaseYaw = 0;
		SetState(AIBS_GLANCESIDE, isLeft);
	} else {
		m_eGlanceState = GLS_SWEEP;
		m_flGlanceTime = m_flGlanceYaw = 0;
		m_flGlanceBaseYaw = legs;
		SetState(AIBS_GLANCESIDE, Random() < 16384);
	}
	const bool isDucked = m_pActor->m_dwMonsterFlags & MNF_DUCKED;
	const bool coversLow = !hasSide && tactic && (tactic->flags & WALL_ONLY) == WALL_ONLY;
	const bool ducks = Random() >= (isDucked ? 3277 : 16384);
	m_pActor->AIC_SetAimPitch(0);
	SetState(AIBS_GLANCEDUCK, isDucked);
	SetState(AIBS_GLANCECROUCH, ducks && (m_dwState & AIBS_GLANCECROUCHOK) && !coversLow);
	return false;
}

void CTAIBaseBehavior::TakeGlancePosture() {
	m_pActor->AIC_SetDucked(m_dwState & AIBS_GLANCEDUCK);
}

bool CTAIBaseBehavior::TurnToCoverSide(bool seesEnemy) {
	static constexpr f32 DONE = 0.0001f;
	if (seesEnemy) {
		TakeGlancePosture();
		return EndGlance(true, 0);
	}
	const TTurnAngle& legs = m_pActor->m_LegsYaw;
	m_pActor->AIC_SetLegsYaw(m_flGlanceYaw, 0);
	m_pActor->AIC_SetBodyYaw(legs.current);
	if (std::fabs(legs.current - legs.target) < DONE) {
		m_eGlanceState = GLS_SWEEP;
		m_flGlanceTime = 0;
		m_flGlanceYaw = m_dwState & AIBS_GLANCESIDE ? 180 : -180;
		m_flGlanceBaseYaw = WrapDegrees(legs.current - m_flGlanceYaw);
	}
	return false;
}

bool CTAIBaseBehavior::SweepGlance(bool seesEnemy) {
	static constexpr f32 LEAST_PAUSE = 1, FASTER = 1.5f;
	if (seesEnemy || std::fabs(m_flGlanceYaw) >= 360) {
		TakeGlancePosture();
		return EndGlance(seesEnemy, LEAST_PAUSE);
	}
	if (m_flGlanceTime > g_fAITime) {
		return false;
	}
	const f32 step = 0.1f + 0.1f * RandomShare();
	const f32 yaw = WrapDegrees(m_flGlanceYaw + m_flGlanceBaseYaw);
	SetGlancePause(step);
	TurnToYaw(yaw);
	const f32 change = FASTER * 360 / GetFullTurnTime() * step;
	m_flGlanceYaw += m_dwState & AIBS_GLANCESIDE ? change : -change;
	if (m_dwState & AIBS_GLANCECROUCH) {
		m_pActor->AIC_Duck();
	}
	return false;
}

// --- Out of the way of a projectile

bool CTAIBaseBehavior::FleeStep(QVec3* dangerPoint) {
	static constexpr f32 HEIGHT = 100;
	const i32 index = m_pActor->AIR_DangerestProjectileToEscape();
	if (index < 0 || index >= DANGER_RECORD_COUNT || m_pActor->m_DangerRecords.records[index].nFreeLink != -1) {
		return false;
	}
	const TDangerRecord& danger = m_pActor->m_DangerRecords.records[index];
	const QVec3& origin = m_pActor->origin;
	const QVec3 direction = Normalized(danger.vVelocity);
	const QVec3 nearest = danger.vPosition + direction * std::fabs(Dot(origin - danger.vPosition, direction));
	const QVec3 away = Horizontal(origin - nearest);
	const BBox& body = *m_pActor->GetWorldBox();
	const f32 half = (body.max.y - body.min.y) / 2;
	const QVec3 probe = origin + Normalized(away) * (half / 2) + QVec3{0, HEIGHT, 0};
	const BBox box = {{-half, 0, -half}, {half, std::hypot(body.max.x - body.min.x, body.max.z - body.min.z), half}};
	const TraceResult there = NavTrace(probe, probe, box, 0);
	const bool isFree = !there.startSolid && there.fraction >= 1;
	if (ai_drawdbginfo && gm->pRender) {
		const Placement at = {probe, {}};
		gm->pRender->DrawBox(&box, isFree ? 0xFFFFFFFF : 0xFFFF0000, &at, false);
	}
	if (isFree) {
		*dangerPoint = nearest;
	} else {
		m_pActor->ArmDangerRecordTimer(index);
	}
	return isFree;
}
