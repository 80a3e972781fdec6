#include "game/ai/behaviours/move/walk_to_cover.h"

#include "game/ai/actor/actor.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"

bool CTAIBWalkToTP::Begin() {
	if (!PlanFromNode()) {
		return false;
	}
	m_dwState |= AIBS_FACELOOKPOINT;
	m_pActor->AIC_StandUp();
	return true;
}

bool CTAIBWalkToTP::Evaluate() {
	m_pActor->AIC_MoveType(EMT_MOVE_RUNWARY);
	if (!m_pPath) {
		return End(ebrResultError);
	}
	InvalidateNodeDistance();
	if (PassNode() && !m_pCurrent) {
		return End(ebrGoalReached);
	}
	if (PathNotActual({}) && !PlanFromNode()) {
		return false;
	}
	UpdateMovement();
	return WalkAndShoot();
}

bool CTAIBWalkToTP::PathNotActual(const QVec3& target) {
	if (m_eGlanceState != 0) {
		return false;
	}
	if (!m_pCurrent) {
		return true;
	}
	if (m_dwState & AIBS_PATHNOTACTUAL) {
		m_dwState &= ~AIBS_PATHNOTACTUAL;
		return true;
	}
	if (TakeRepathRequest()) {
		m_pLink = nullptr;
		return true;
	}
	return IsNodeOverdue() || IsCoverTaken();
}

bool CTAIBWalkToTP::IsCoverTaken() const {
	return m_pActor->AIR_IsNodeOccupied(*m_pPath->m_ppNodes[m_pPath->m_nCount - 1]);
}

// --- The searches

template <class TSearch>
bool CTAIBWalkToTP::FindCover(TSearch& search, bool skipPassedNode) {
	ReleasePath();
	search.SetActorBounds(*m_pActor);
	search.ForbidClimbs();
	search.PrepareLocksIf(true);
	for (CActor* asker : {m_pActor, static_cast<CActor*>(nullptr)}) {
		search.m_pActor = asker;
		if (TakePath(search.Search(m_pActor->GetMaster()), skipPassedNode, {})) {
			return true;
		}
	}
	return false;
}

bool CTAIBWalkToNearTP::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TNearTPMovement> search;
	search.m_pStartNode = m_pCurrent;
	search.m_vThreat = m_pActor->AIR_LastEnemyPos();
	search.m_vFrom = m_pActor->origin;
	const f32* bounds = m_pActor->GetSaferBoundValues();
	search.m_fKeepDist = bounds[0];
	search.m_fBackLimit = bounds[1];
	search.m_fHalfWidth = bounds[2];
	return FindCover(search, skipPassedNode);
}

bool CTAIBWalkToAwayTP::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TWalkToTPMovement> search;
	search.m_pStartNode = m_pCurrent;
	search.m_vTarget = GetDangerPoint();
	search.SetDangerCurve(50, 1);
	return FindCover(search, skipPassedNode);
}

bool CTAIBWalkToCloseTP::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TSaferMovement> search;
	search.m_pStartNode = m_pCurrent;
	search.m_vTarget = GetDangerPoint();
	search.SetDangerCurve(0.3f, 5);
	return FindCover(search, skipPassedNode);
}
