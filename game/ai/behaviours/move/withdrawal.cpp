#include "game/ai/behaviours/move/withdrawal.h"

#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/text/text_tools.h"

void CTAIBWithdrawal::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fWithdrawDistance, 1);
	ReadNumber(words, 2, m_fEnemyNearDistance, 1);
	ReadLookMode(words, 3, m_eLookMode);
}

bool CTAIBWithdrawal::Begin() {
	if (!ChangeGoal()) {
		return false;
	}
	if (!m_pActor->GetFrameNode()) {
		return End(ebrResultError);
	}
	if (!PlanFromHere()) {
		return false;
	}
	m_dwState &= ~(AIBS_FACELOOKPOINT | AIBS_CHECKTARGETMOVE);
	m_pActor->AIC_StandUp();
	return true;
}

bool CTAIBWithdrawal::Evaluate() {
	m_pActor->AIC_MoveType(EMT_MOVE_RUNWARY);
	if (!m_pPath) {
		return End(ebrPathNotFound);
	}
	InvalidateNodeDistance();
	PassNode();
	if (m_pActor->AIR_DistToEnemy() < m_fEnemyNearDistance) {
		SetResult(ebrEnemyIsNear); // and runs on
	}
	if (PathNotActual({}) && !(ChangeGoal() && PlanFromHere())) {
		return false;
	}
	UpdateMovement();
	return WalkAndShoot();
}

bool CTAIBWithdrawal::ChangeGoal() {
	const CTAIMaster* squad = m_pActor->GetMaster();
	TNavNode* start = m_pActor->GetFrameNode();
	QVec3 friends;
	if (!squad || !squad->CalcGCWithoutFriend(&friends, m_pActor->m_nMasterSlot)) {
		return End(ebrResultError);
	}
	TNodeSearch<TWithdrawalMovement> search;
	search.ForbidClimbs();
	search.m_pActor = m_pActor;
	search.m_pStartNode = start;
	search.SetDangerCurve(50, 1);
	search.m_vDanger = GetDangerPoint();
	search.m_vAwayDir = Normalized(friends - search.m_vDanger);
	search.m_fCosMin = -0.7f;
	search.m_fMinDangerDist = 5000;
	search.m_fWantedTravel = m_fWithdrawDistance;
	search.m_nForbiddenNodes = NNF_NOSTOP | NNF_DOOR;
	search.SearchNode();
	m_pMoveGoal = search.m_pStartNode; // still the start when there is none
	return m_pMoveGoal != start || End(start ? ebrGoalReached : ebrResultError);
}

bool CTAIBWithdrawal::FindNewPath(bool skipPassedNode) {
	for (const QVec3& danger : {GetDangerPoint(), m_pActor->AIR_LastEnemyPos()}) {
		TNodeSearch<TDangerDistMovement> search;
		search.ForbidClimbs();
		search.m_vDanger = danger;
		search.SetDangerCurve(10, 1);
		if (SearchPath(search, skipPassedNode, {}, OneNode::KEEP) && m_pPath->m_nCount > 1) {
			return true;
		}
	}
	return false;
}

TText CTAIBWithdrawal::GetDebugInfo() {
	return MakeText("%s\n%s", CTAIBaseBehavior::GetDebugInfo().text, GetDirectionName(m_eMoveDir));
}

void CTAIBWithdrawal::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fWithdrawDistance);
	media.Archive(m_fEnemyNearDistance);
}
