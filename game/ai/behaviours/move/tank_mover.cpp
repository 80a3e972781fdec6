#include "game/ai/behaviours/move/tank_mover.h"

#include "engine/event_args.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/events/event.h"
#include "game/core/events/event_ids.h"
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
	CEntity* tank = m_Tank.Get();
	if (!tank) {
		return End(ebrResultError);
	}
	SetOut(*tank);
	return CTAIBaseBehavior::Begin();
}

// What it locks while it stands would lead it off the road, or let it wait for itself.
void CTAIBTankMover::SetOut(CEntity& tank) {
	if (tank.m_dwType == ET_TECHNICS) {
		static_cast<CTechnics&>(tank).FreeWay();
	}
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
	SetOut(*tank);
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
	if (MustWait()) {
		m_pActor->AIC_StopMove();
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

// However long he waits, he doesn't look for another one.
bool CTAIBTankMover::PathNotActual(const QVec3& target) {
	if (!m_pPath || !m_pCurrent) {
		return true;
	}
	if (m_dwState & AIBS_PATHNOTACTUAL) {
		m_dwState &= ~AIBS_PATHNOTACTUAL;
		return true;
	}
	return (m_pPrevious && m_pLink && IsBeyondLink()) || HasTargetMoved(target);
}

bool CTAIBTankMover::FindNewPath(bool skipPassedNode) {
	static constexpr f32 HARDLY_EVER = 100000;
	TNodeSearch<TTankMoverMovement> search;
	search.m_wOwnerId = u16(m_Tank.GetIndex());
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
