// How projectiles fly. Each function computes the way of this frame from the velocity, and then changes the velocity for
// the next frame. projectile_impact.cpp has the second half: moving along that way.
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/trace_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/weapons/projectiles/projectile_kinds.h"

void CProjectile::PreMove() {
	(this->*GetKind().fly)();
}

// m_vFlight holds only the direction; the speed is stored beside it, and decreases.
void CProjectile::FlyAsFlame() {
	Way() = m_vFlight * GetKindValue() * m_fFrameTime;
}

void CProjectile::FlyStraight() {
	Way() = m_vFlight * m_fFrameTime;
}

void CProjectile::Fall(f32 share) {
	m_vFlight.y -= share * sv_level_gravity.Float() * m_fFrameTime;
}

void CProjectile::FlyFalling() {
	FlyStraight();
	Fall(m_fGravityFactor);
}

void CProjectile::FlyFallingFreely() {
	FlyStraight();
	Fall(1);
}

void CProjectile::FlyTumbling() {
	static constexpr f32 LONGEST_FALL = 0.1f;
	FlyStraight();
	m_vFlight.y -= sv_level_gravity.Float() * std::min(m_fGravityFactor * m_fFrameTime, LONGEST_FALL);
	angles.elevation += m_vSpin.elevation * m_fFrameTime;
	angles.heading += m_vSpin.heading * m_fFrameTime;
	angles.roll += m_vSpin.roll * m_fFrameTime;
}

static QVec3 GetAimPoint(CEntity& target) {
	QVec3 offset;
	target.GetCenterOffset(offset);
	return target.origin + offset;
}

// Turns towards the target by a limited angle in each frame, at constant speed.
void CProjectile::FlyGuided() {
	CEntity* target = m_nTarget.Get();
	if (!target || (target->m_dwState & (ESB_DELETED | ESB_DYING))) {
		m_nTarget = {}; // a target that has just died is followed for one more frame
	}
	if (target && m_fTimer < GetGameMoment()) {
		const QVec3 aim = GetAimPoint(*target) - origin, ahead = Normalized(m_vFlight);
		QVec3 aside = aim - ahead * Dot(aim, ahead);
		if (VectorLength(aside) > GetKindValue()) {
			aside = Normalized(aside) * GetKindValue();
		}
		m_vFlight = Normalized(m_vFlight + aside) * VectorLength(m_vFlight);
	}
	FlyStraight();
}

// A torpedo stays at its launcher until it is sent off. Without the launcher it drifts on.
void CProjectile::FlyOnLauncher() {
	static constexpr f32 LAUNCH_SPEED = 5000;
	if (m_dwKindParam == TORPEDO_RELEASED) {
		FlyFalling();
		return;
	}
	CEntity* launcher = m_nGroundEntity.Get();
	QMatrix4 tube;
	if (launcher && launcher->GetTagMatrix(i32(m_dwKindParam), tube, false)) {
		Way() = MatrixGetTranslation(tube) - origin;
		if (m_fFrameTime > 0) {
			m_vFlight = Matrix3FromMatrix4(tube).rows[0] * LAUNCH_SPEED + Way() / m_fFrameTime;
		}
		angles = Matrix4ToAngles(tube);
	}
}

// --- Homing missiles fly through walls. They use the fliers' graph only to approach from the right side

// Checks this only near the target. Until then the missile can't run out of time.
bool CProjectile::SeesTarget(const QVec3& aim) {
	static constexpr f32 NEAR_SQUARED = 2000 * 2000, SEEN = 0.99f;
	static constexpr f64 TIME_LEFT = 1.5;
	if (VectorLengthSquared(aim - origin) >= NEAR_SQUARED) {
		m_fTimer = GetGameMoment() + TIME_LEFT;
		return false;
	}
	const QVec3 above = aim + QVec3{0, localBox.max.y - localBox.min.y, 0};
	return NavTrace(origin, above, localBox, GROUND_MASK).fraction > SEEN;
}

void CProjectile::PlanWay(const QVec3& aim) {
	TNavNode* next = g_pFlyNodes->FindNodeByFlags(origin, NNF_FLY);
	TNavNode* goal = g_pFlyNodes->FindNodeByFlags(aim, NNF_FLY);
	if (!next) {
		return;
	}
	if (goal) {
		if (m_nFlyNode != -1 && m_nPlannedFrom == next->id && m_nPlannedTo == goal->id) {
			return;
		}
		m_nPlannedFrom = next->id;
		m_nPlannedTo = goal->id;
		TNodeSearch<TFlyMovement> search;
		search.m_wOptions = NSO_FIRST_STEP;
		search.m_pStartNode = next;
		search.m_pGoalNode = goal;
		search.Search(nullptr);
		if (search.m_fResultLength >= 0) {
			next = search.m_pStartNode;
		}
	}
	m_nFlyNode = next->id;
}

void CProjectile::TurnTo(const QVec3& heading, f32 haste) {
	const QEuler wanted = VectorToAngles(Normalized(heading));
	m_tYaw.target = WrapDegrees(wanted.heading);
	m_tPitch.target = WrapDegrees(wanted.elevation);
	m_tYaw.Step(haste * g_fAIFrameTime, 1);
	m_tPitch.Step(haste * g_fAIFrameTime, 1);
	m_vFlight = AngleForward({m_tPitch.current, m_tYaw.current, 0}) * VectorLength(m_vFlight);
}

void CProjectile::FlyHoming() {
	static constexpr f32 REACHED_SQUARED = 90000, LOST_SQUARED = 450000;
	static constexpr f32 HASTE_IN_SIGHT = 100;
	CEntity* target = m_nTarget.Get();
	if (!target) {
		FlyFalling();
		return;
	}
	const QVec3 aim = GetAimPoint(*target);
	const bool isSeen = SeesTarget(aim);
	const auto getWayToNode = [&] { return g_pFlyNodes->nodes[m_nFlyNode].pos - origin; };
	if (m_nFlyNode >= g_pFlyNodes->nodeCount) {
		m_nFlyNode = -1;
	}
	const f32 distance = m_nFlyNode == -1 ? 0 : VectorLengthSquared(getWayToNode());
	if (!isSeen && (distance < REACHED_SQUARED || distance > LOST_SQUARED)) {
		PlanWay(aim);
	}
	FlyStraight();
	TurnTo(isSeen || m_nFlyNode == -1 ? aim - origin : getWayToNode(), isSeen ? HASTE_IN_SIGHT : 1);
}
