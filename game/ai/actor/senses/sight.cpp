// What an actor sees: the cone in front of its eyes, and how much of a body is visible.
//
// Looking needs several traces, so the results are kept in a small table for the rest of the frame.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/trace_records.h"
#include "game/ai/actor/actor.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/random.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"

// --- Where it looks

// The head's animation moves the eyes, if the model has any.
bool CActor::UpdateEyeFromBone() {
	QMatrix4 eye;
	if (ai_disabeanimeye || m_nEyeTag == -1 || !CEntity::GetTagMatrix(m_nEyeTag, eye, false)) {
		return false;
	}
	m_vLookDir = Normalized(Matrix3FromMatrix4(eye).rows[0]);
	m_vEyePos = MatrixGetTranslation(eye);
	m_dwFrameCache |= AFC_LOOK_DIR | AFC_EYE_POSITION;
	return true;
}

const QVec3& CActor::GetLookDirection() {
	if (!(m_dwFrameCache & AFC_LOOK_DIR) && !UpdateEyeFromBone()) {
		m_vLookDir = AngleForward({m_AimPitch.current, m_BodyYaw.current, 0});
		m_dwFrameCache |= AFC_LOOK_DIR;
	}
	return m_vLookDir;
}

// An actor who turns his head sees a wider area than one who looks straight ahead.
void CActor::UpdateViewCone() {
	static constexpr f32 COSINE_30 = 0.866f, TURNED_HEAD = 45;
	const f32 angle = m_fViewHalfAngle + (Dot(GetLookDirection(), m_vForward) < COSINE_30 ? TURNED_HEAD : 0);
	if (angle != m_fViewAngle) {
		m_fViewAngle = angle;
		m_fViewAngleCos = f32(std::cos(angle * RADIANS_PER_DEGREE));
	}
}

// --- How much it sees

enum SeenFlags : i32 { SNF_TRACED = 0x9, SNF_BLOCKED = 0xB, SNF_NEAR = 0x10 };
static constexpr i32 WHOLE_BODY = 0xFF;

// Uses the point of the body that is nearest to the centre of the view.
static f32 GetBestCosine(CEntity& target, const QVec3& eye, const QVec3& look) {
	f32 best = -1;
	for (i32 i = -1; target.NextTargetPoint(&i), i >= 0;) {
		const i32 point = VISIBILITY_POINTS[i].nId;
		if (point != BP_SCARE) {
			QVec3 place;
			target.GetOrigin(place, point);
			best = std::max(best, CosineBetween(look, place - eye));
		}
	}
	return best;
}

// Sleeping actors are hidden. A dead one also leaves the AI's list, but his body can be seen.
static bool IsAsleep(const CEntity& target) {
	return target.m_dwType == ET_ACTOR && !(target.m_dwState & ESB_DYING) && static_cast<const CActor&>(target).m_nAIIndex == -1;
}

TSeenEntity CActor::LookAt(CEntity& target) {
	static constexpr i32 DEAD_BODY = 90;
	const auto& [angleWeight, traceWeight, unused, closeDistance, nearDistance] = m_fVisibilityParameters;
	TSeenEntity seen;
	seen.pEntity = &target;
	seen.vTarget = BBoxCenter(*target.GetWorldBoxCached());
	if (IsAsleep(target) || ShowsItsDriver(target)) {
		return seen;
	}
	const QVec3 look = GetLookDirection(), eye = GetEyePosition();
	const f32 distance = Distance(eye, seen.vTarget);
	if (distance < closeDistance) {
		seen.nVisibility = 100;
		seen.nVisible = WHOLE_BODY;
		seen.nFlags = SNF_NEAR;
		return seen;
	}
	const f32 cosine = GetBestCosine(target, eye, look);
	if (cosine < m_fViewAngleCos) {
		return seen;
	}
	f32 traced = 100;
	seen.nVisible = WHOLE_BODY;
	seen.nFlags = SNF_NEAR;
	if (distance > nearDistance) {
		seen.nFlags = SNF_TRACED;
		if (target.m_dwState & ESB_DYING) {
			traced = DEAD_BODY;
		} else {
			TVisibilityResult result;
			result.bWantsBlocks = false;
			traced = EvaluateVisibility(&target, result);
			seen.nVisible = i32(result.dwVisible);
		}
		if (traced <= 0) {
			seen.nFlags = SNF_BLOCKED;
			return seen;
		}
	}
	const f32 angle = f32(std::acos(std::min(cosine, 1.0f)) * DEGREES_PER_RADIAN);
	const f32 centred = m_fViewAngle > 0 ? 100 / m_fViewAngle * (m_fViewAngle - angle) : 100;
	const f32 weights = angleWeight + traceWeight;
	seen.nVisibility = weights > 0 ? i32((centred * angleWeight + traced * traceWeight) / weights) : i32(traced);
	return seen;
}

static constexpr f32 HOLD_TIME = 4;

f32 CActor::GetEnemySightTime() {
	return m_fEnemyHoldTime - HOLD_TIME;
}

// An enemy who was in sight isn't lost at once when he passes behind a tree.
void CActor::HoldEnemyInSight(TSeenEntity& seen) {
	auto& [visibility, visible, flags] = m_nVisibilityWork;
	const bool isClear = seen.nVisibility >= GetVisibilityThreshold();
	if (isClear) {
		m_fEnemyHoldTime = g_fAITime + HOLD_TIME;
	} else if (m_EnemyMemory.m_nEnemyMemoryState != EMS_SEEN) {
		seen.nVisibility = 0;
	} else if (Distance(seen.pEntity->origin, origin) <= m_fKeepSeeingDistance && (seen.nVisibility > 0 || g_fAITime < m_fEnemyHoldTime)) {
		seen.nVisibility = i32(visibility);
		seen.nVisible = i32(visible);
		seen.nFlags = i32(flags);
	}
	visibility = u32(seen.nVisibility);
	visible = u32(seen.nVisible);
	flags = u32(seen.nFlags);
}

// The first record is for the enemy. Other entities take the last two, and when these are in use they share the second one.
const TSeenEntity& CActor::GetSeenEntity(CEntity& target) {
	static constexpr i32 ENEMY = 0, SHARED = 1;
	for (TSeenEntity& seen : m_SeenTable) {
		if (seen.pEntity == &target) {
			return seen;
		}
	}
	TSeenEntity seen = LookAt(target);
	const bool isEnemy = target.m_nUID == m_nEnemyUID;
	if (isEnemy) {
		HoldEnemyInSight(seen);
	}
	const bool hasPlace = m_nSeenState < i32(std::size(m_SeenTable));
	TSeenEntity& record = m_SeenTable[isEnemy ? ENEMY : hasPlace ? m_nSeenState++ : SHARED];
	record = seen;
	return record;
}

i32 CActor::AIT_EvalVisibility(CEntity* target) {
	return target ? GetSeenEntity(*target).nVisibility : 0;
}

i32 CActor::GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) {
	const TSeenEntity none, &seen = target ? GetSeenEntity(*target) : none;
	visible = seen.nVisible;
	flags = seen.nFlags;
	return seen.nVisibility;
}

// How much of a place it sees: all, unless something close before it ends the look.
i32 CActor::PointVisibilityPercent(const QVec3& point) {
	static constexpr f32 FAR = 500;
	TraceResult hit{};
	TraceSight(hit, GetEyePosition(), point);
	const f32 missing = hit.allSolid ? FAR : Distance(hit.end, point);
	return missing >= FAR ? 0 : i32((FAR - missing) * 100 / FAR);
}

i32 CActor::GetEnemyVisibility(CMonster* enemy) {
	static constexpr i32 FORCED = 100, SEEN = 99;
	if (!enemy) {
		std::fill(std::begin(m_nVisibilityWork), std::end(m_nVisibilityWork), 0u);
		return 0;
	}
	if (ai_hidedbgent && enemy == GetDebugEntity()) {
		return 0;
	}
	return m_pMaster && m_pMaster->m_nForcedTarget == enemy->m_nUID ? FORCED : std::min(AIT_EvalVisibility(enemy), SEEN);
}

// --- How attentive it is: the visibility that it needs drifts about between two bounds

i32 CActor::GetVisibilityThreshold() {
	return m_fVisibilityFactor >= 0 ? i32(m_fVisibilityFactor) : RandomBetween(i32(m_nVisibilityLow), i32(m_nVisibilityHigh));
}

void CActor::DriftVisibilityFactor() {
	static constexpr f32 STEP = 10, CLOSE = 30; // a second
	const f32 low = f32(m_nVisibilityLow), high = std::max(f32(m_nVisibilityHigh), low);
	const auto draw = [&] { return low + (high - low) * RandomShare(); };
	if (m_fVisibilityFactor < 0) {
		m_fVisibilityFactor = draw();
	}
	if (m_fVisibilityGoal < 0 || std::fabs(m_fVisibilityGoal - m_fVisibilityFactor) < CLOSE * g_fAIFrameTime) {
		m_fVisibilityGoal = draw();
	}
	// Now and then it stops, or goes the wrong way.
	static constexpr f32 WAYS[] = {-1, 0, 1, 1};
	const f32 way = WAYS[RandomBelow(i32(std::size(WAYS)))] * (m_fVisibilityGoal < m_fVisibilityFactor ? -1 : 1);
	m_fVisibilityFactor = std::clamp(m_fVisibilityFactor + way * STEP * g_fAIFrameTime, low, high);
}
