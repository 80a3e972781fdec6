#include "game/ai/behaviours/move/move_to_point_exact.h"

#include <cmath>
#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/move/way_round_vehicle.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"

void CTAIBMoveToPointExact::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* MANNERS[] = {"forward", "back", "strafe"};
	ReadTravelGait(words, 1, *m_pActor, m_eMoveMode);
	ReadWord(words.GetString(2), MANNERS, m_eManner);
	ReadTravelGait(words, 3, *m_pActor, m_eLastGait, TG_RUN);
	if (words.count <= 5) {
		m_bHasTarget |= TakeMarker(FindNamedMarker(words, 4));
		return;
	}
	m_bFixedPoint = words.GetInt(5) != 0;
	if (m_bFixedPoint) {
		m_vTarget = words.GetVector(4);
		m_bHasTarget = true;
	} else {
		gm->Warning(0, "CTAIBMoveToPointExact::Cant find point");
	}
}

bool CTAIBMoveToPointExact::ChangeGoal() {
	m_pMoveGoal = IsOnSamePlatform(m_vTarget) ? m_pActor->GetFrameNode() : FindNodeAt(m_vTarget, nullptr);
	return m_pMoveGoal != nullptr;
}

bool CTAIBMoveToPointExact::Begin() {
	m_dwState |= AIBS_CHECKTARGETMOVE;
	if (!m_bHasTarget) {
		return End(ebrResultError);
	}
	if (CTAIBaseBehavior::Begin()) {
		return true;
	}
	const u32 result = TakeResult();
	if (result != ebrGoalReached) {
		return End(result);
	}
	BeginLastSteps();
	return true;
}

void CTAIBMoveToPointExact::Stop() {
	CTAIBMoveToPoint::Stop();
	StopPointApproach();
}

bool CTAIBMoveToPointExact::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	if (!m_bFixedPoint && !FollowMarker()) {
		return End(ebrResultError);
	}
	SetMovePoint(m_vTarget);
	if (m_bLastSteps) {
		return StepOn();
	}
	if (m_eMoveMode != TG_AUTO || m_pPath) {
		const bool isNear = !m_pPath || IsNearPathEnd(*m_pPath);
		const i32 calm = isNear ? EMT_MOVE_WALK : EMT_MOVE_RUN, fighting = isNear ? EMT_MOVE_RERUN : EMT_MOVE_RUNCROOKED;
		TakeTravelGait(*m_pActor, m_eMoveMode, m_pActor->HasEnemy() ? fighting : calm);
	}
	InvalidateNodeDistance();
	const Way way = FollowPath(true);
	if (way != Way::GOES_ON) {
		if (way == Way::ARRIVED) {
			BeginLastSteps();
		}
		return way == Way::ARRIVED;
	}
	UpdateMovement();
	return WalkAndFight();
}

// --- The last steps

void CTAIBMoveToPointExact::BeginLastSteps() {
	if (GoRoundWallBefore(m_vTarget)) {
		return;
	}
	m_vStartOffset = m_vTarget - m_pActor->origin;
	TurnForSteps(m_vTarget);
	m_pStartNode = m_pCurrent;
	m_fStartDistance = std::hypot(m_vStartOffset.x, m_vStartOffset.z);
	m_fStartTime = g_fAITime;
	m_bLastSteps = true;
}

void CTAIBMoveToPointExact::TurnForSteps(const QVec3& place) {
	const f32 way = VectorYaw(place - m_pActor->origin);
	f32 legs = way, body = way;
	if (m_eManner == FORWARD) {
		m_eMoveDir = emdForward;
	} else if (m_eManner == BACK) {
		m_eMoveDir = emdBackward;
		legs = body = way - 180;
	} else {
		const CEntity* marker = m_bFixedPoint ? nullptr : m_Marker.Get();
		body = marker ? marker->angles.heading : m_pActor->angles.heading;
		const bool isLeft = WrapDegrees(body - way) <= 180;
		m_eMoveDir = isLeft ? emdLeft : emdRight;
		legs = isLeft ? way + 90 : way - 90;
	}
	m_fStartYaw = WrapDegrees(legs);
	m_pActor->AIC_SetLegsYaw(m_fStartYaw, 0);
	m_pActor->AIC_SetBodyYaw(WrapDegrees(body));
}

bool CTAIBMoveToPointExact::StepOn() {
	if (m_eLastGait != TG_AUTO) {
		TakeTravelGait(*m_pActor, m_eLastGait, 0);
	}
	if (!GaitLeadsThere()) {
		m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	}
	const CEntity* marker = m_Marker.Get();
	const bool isPerson = marker && (marker->m_dwType & ET_MONSTER); // whom he would push ahead for ever
	const bool isPushing = !isPerson && PushAwayFrom(*this, m_vTarget);
	const QVec3 goal = FindExactPlace(*this, m_vTarget), step = FindStepRoundVehicle(m_pActor->origin, goal);
	const bool wentRound = std::exchange(m_bGoesRound, step != m_vTarget);
	if (m_bGoesRound || wentRound) {
		TurnForSteps(step);
	}
	const bool isWaiting = !isPerson && goal != m_vTarget && WaitsForTurn(*this); // a person won't leave his own place
	const bool goesOn = ApplyMoveDirection(step, step == goal) || step != goal || isPushing || isWaiting;
	if (goesOn && !HasRunAgainstWall(*this, goal)) {
		FightOn();
		const bool isHeldUp = IsHeldUp(step == goal ? &goal : nullptr);
		m_bLastSteps = !GoRoundIfHeldUp(m_vTarget);
		return !m_bLastSteps || !isHeldUp || End(ebrResultError);
	}
	m_pActor->AIC_StopMove();
	m_pActor->m_vVelocity = {};
	return End(ebrGoalReached);
}

void CTAIBMoveToPointExact::Archive(CMedia& media) {
	CTAIBMoveToPoint::Archive(media);
	media.Archive(m_fStartDistance);
	media.Archive(m_bLastSteps);
	media.Archive(m_eManner);
	media.Archive(m_fStartYaw);
	media.Archive(m_eLastGait);
	media.Archive(m_fStartTime);
	media.Archive(m_vStartOffset);
	media.Archive(m_bFixedPoint);
	g_pGroundNodes->ArchiveNodeRef(media, m_pStartNode);
	media.Require(m_eLastGait < TG_COUNT, "last gait of a behaviour");
	m_bHasTarget = true; // otherwise it wouldn't run
}
