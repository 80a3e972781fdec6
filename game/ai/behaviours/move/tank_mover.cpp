#include "game/ai/behaviours/move/tank_mover.h"

#include <algorithm>

#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/core/events/event_ids.h"
#include "game/core/random.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"

void CTAIBTankMover::SetParametrs(const CVarsContainer& words) {
	if (const CEntity* tank = FindNamedMarker(words, 1)) {
		m_Tank = TEntityRef(tank);
	}
	if (words.count > 2) {
		TakeMarker(FindNamedMarker(words, 2));
	}
}

bool CTAIBTankMover::Begin() {
	return m_Tank.Get() ? CTAIBaseBehavior::Begin() : End(ebrResultError);
}

bool CTAIBTankMover::Evaluate() {
	if (!FollowMarker()) {
		return End(ebrResultError);
	}
	CEntity* tank = m_Tank.Get();
	if (!tank || tank->IsDying()) {
		m_pActor->Post(NewEvent(ET_Delete));
		return End(ebrResultError);
	}
	if (tank->m_dwType == ET_TECHNICS) {
		static_cast<CTechnics*>(tank)->FreeWay(); // or it would wait for itself
	}
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	m_pActor->AIC_StandUp();
	InvalidateNodeDistance();
	const Way way = FollowPath(false);
	if (way == Way::ARRIVED) {
		return End(ebrGoalReached);
	}
	if (way != Way::GOES_ON) {
		return false;
	}
	const CEntity* other = FindVehicleAhead(*tank);
	const bool isAtGoal = m_pActor->GetFrameNode() == m_pMoveGoal;
	if (other && (isAtGoal || IsGoalOccupied(*tank, *other))) {
		return End(ebrGoalReached); // he can't come nearer
	}
	if (other || MustWait()) {
		WaitForWay(other);
		return true;
	}
	m_dwState &= ~AIBS_FACELOOKPOINT;
	return WalkOn();
}

// --- Narrow and locked links

bool CTAIBTankMover::MustWait() const {
	static constexpr i32 OWN_LOCK = 1;
	return !m_pLink || (m_pLink->passableWidth < m_fClearance && !HasWideLinkAhead()) ||
	       ((m_pLink->flags & NLF_LOCKED) && m_pLink->lockCount > OWN_LOCK);
}

bool CTAIBTankMover::HasWideLinkAhead() const {
	for (i32 i = m_pPath ? m_pPath->m_nCursor + 1 : 0; m_pPath && i < m_pPath->m_nCount; i++) {
		const TNavLink* link = m_pPath->m_ppNodes[i - 1]->FindLink(m_pPath->m_ppNodes[i]->id);
		if (link && link->passableWidth > m_fClearance) {
			return true;
		}
	}
	return false;
}

static constexpr f32 GAP = 2000; // between two vehicles

// Before its own length is in the other one.
CEntity* CTAIBTankMover::FindVehicleAhead(CEntity& tank) const {
	COtherVehicles others;
	others.Find(tank, false);
	f32 rest = COtherVehicles::GetBox(tank).max.x + GAP;
	QVec3 from = m_pLink && m_pPrevious && m_pCurrent ? GetPlaceOnLink(m_pActor->origin) : m_pActor->origin; // he cuts corners
	const TNavNode* node = m_pCurrent;
	for (i32 next = m_pPath ? m_pPath->m_nCursor : 0; node && rest > 0; next++) {
		const QVec3 way = node->pos - from;
		const f32 length = std::max(VectorLength(way), 1.0f);
		const QVec3 to = from + way * std::min(rest / length, 1.0f);
		if (CEntity* other = others.FindOnWay(from, to)) {
			return other;
		}
		rest -= length;
		from = to;
		node = m_pPath && next < m_pPath->m_nCount ? m_pPath->m_ppNodes[next] : nullptr;
	}
	return nullptr;
}

// By the other one; or by the first of a row of parked ones, if no way has just been found round the last.
bool CTAIBTankMover::IsGoalOccupied(CEntity& tank, const CEntity& other) const {
	COtherVehicles parked;
	parked.Find(tank, true);
	const CEntity* first = m_pMoveGoal ? parked.FindAt(m_pMoveGoal->pos) : nullptr;
	if (!first || first == &other || !m_pPath || m_flPathSearchTime != g_fAITime) {
		return first == &other;
	}
	const f32 roomForOne = 2 * (2 * COtherVehicles::GetBox(tank).max.x + GAP);
	QVec3 last = m_pActor->origin;
	for (i32 i = m_pPath->m_nCursor; i < m_pPath->m_nCount; i++) {
		if (const CEntity* next = parked.FindAt(m_pPath->m_ppNodes[i]->pos)) {
			if (Distance(last, next->origin) > roomForOne) {
				return false;
			}
			last = next->origin;
		}
	}
	return true;
}

// Now and then he looks for a way round what has stopped there. Of two who have met on their ways, one goes round the other.
void CTAIBTankMover::WaitForWay(const CEntity* other) {
	static constexpr f32 PAUSE = 1, LETS_HIM_PASS = 15; // seconds on average
	m_pActor->AIC_StopMove();
	const CEntity* driver = other ? other->m_Link.Get() : nullptr;
	const CBehavior* order = driver && driver->m_dwType == ET_ACTOR ? static_cast<const CActor*>(driver)->GetRunningBehavior() : nullptr;
	const bool letsHimPass = order && order->GetType() == behavior_tankmover && driver->dwNumber < m_pActor->dwNumber;
	if (m_pActor->GetFrameNode() != m_pMoveGoal && RandomShare() * (letsHimPass ? LETS_HIM_PASS : PAUSE) < g_fAIFrameTime) {
		m_dwState |= AIBS_PATHNOTACTUAL;
	}
}

bool CTAIBTankMover::NeedStopForAngle() {
	static constexpr f32 STRAIGHT = 10;
	return GetTurnLeft() > STRAIGHT;
}

// --- The way

// The node nearest to the marker, whatever lies between here and there.
bool CTAIBTankMover::ChangeGoal() {
	m_pMoveGoal = g_pGroundNodes->FindNode(m_vTarget);
	return m_pMoveGoal != nullptr;
}

// While he waits, only WaitForWay asks for another one.
bool CTAIBTankMover::PathNotActual(const QVec3& target) {
	if (!m_pPath || !m_pCurrent) {
		return true;
	}
	if (m_dwState & AIBS_PATHNOTACTUAL) {
		m_dwState &= ~AIBS_PATHNOTACTUAL;
		return true;
	}
	return (m_pPrevious && m_pLink && (IsBeyondLink() || IsOnOtherLevel())) || HasTargetMoved(target);
}

bool CTAIBTankMover::FindNewPath(bool skipPassedNode) {
	static constexpr f32 HARDLY_EVER = 100000;
	TNodeSearch<TTankMoverMovement> search;
	search.m_wOwnerId = u16(m_Tank.GetIndex());
	if (CEntity* tank = m_Tank.Get()) {
		search.m_Parked.Find(*tank, true);
		if (tank->m_dwType == ET_TECHNICS) {
			static_cast<CTechnics*>(tank)->m_LinkLocker.Unlock(); // until its next update: its own locks would lead it off the road
		}
	}
	const f32 usualCost = GetUnpassableCost();
	SetUnpassableCost(HARDLY_EVER);
	const bool isFound = SearchPath(search, skipPassedNode, m_vTarget, OneNode::KEEP);
	SetUnpassableCost(usualCost);
	m_fClearance = search.m_fActorWidth;
	return isFound;
}

void CTAIBTankMover::Archive(CMedia& media) {
	CTAIBMoveToPoint::Archive(media);
	ArchiveRef(m_Tank, media);
	media.Archive(m_fClearance);
}
