#include "game/ai/behaviours/attack/kamikadzing.h"

#include <algorithm>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/text/text_tools.h"

bool CTAIBKamikadzing::Begin() {
	UpdateJumpAllowed();
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
	if (!PlanToNewGoal()) {
		return m_dwResult == ebrGoalReached && Arrive();
	}
	StartCharge();
	return true;
}

bool CTAIBKamikadzing::Evaluate() {
	m_pActor->AIC_MoveType(EMT_MOVE_RUN);
	if (!AreActorAndEnemyOnNodes()) {
		return CTAIBaseBehavior::Evaluate();
	}
	if (IsBesideEnemy()) {
		return Arrive();
	}
	InvalidateNodeDistance();
	if (!(m_dwState & AIBS_PATHNOTACTUAL)) {
		PassNode();
	}
	if (PathNotActual({}) && !PlanAgain()) {
		return false;
	}
	if (m_eGlanceState == 0 && !m_pActor->AIR_LastEnemyActual() && g_fAITime > m_flGlanceTime) {
		return End(ebrEnemyDisappear);
	}
	UpdateMovement();
	return WalkAndShoot();
}

// An enemy who stands on the last node keeps him off it.
bool CTAIBKamikadzing::IsBesideEnemy() const {
	static constexpr f32 BESIDE = 1500;
	return PathFinished() && m_pActor->AIR_LastEnemyTrue() && m_pActor->AIR_DistToEnemy() < BESIDE;
}

bool CTAIBKamikadzing::PlanAgain() {
	if (m_pPath && !m_pCurrent && m_pMoveGoal == m_pActor->m_EnemyMemory.pNode) {
		return Arrive(); // he has passed the last node
	}
	if (!ChangeGoal()) {
		return End(ebrResultError);
	}
	ReleasePath();
	if (!PlanFromHere()) {
		return false;
	}
	return m_pPath || !m_pActor->GetFrameNode() || Arrive();
}

bool CTAIBKamikadzing::Arrive() {
	m_pCurrent = nullptr;
	if (m_pActor->AIR_LastEnemyTrue()) {
		m_pActor->AIC_Kamikadze();
	}
	return End(ebrGoalReached);
}

// It must end beside the enemy. A gun may reach him from afar, but the explosion doesn't.
bool CTAIBKamikadzing::PathNotActual(const QVec3& target) {
	static constexpr f32 BESIDE = 2000;
	if (CTAIBaseBehavior::PathNotActual(target)) {
		return true;
	}
	const TNavNode* last = m_pPath->m_ppNodes[m_pPath->m_nCount - 1];
	return last != m_pActor->m_EnemyMemory.pNode && // no other node is nearer to him
	       Distance(last->pos, m_pActor->AIR_LastEnemyPos()) > std::min(BESIDE, m_pActor->GetCurrentWeaponValue(1));
}

bool CTAIBKamikadzing::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TCommonMovement> search;
	search.ForbidClimbs();
	return SearchPath(search, skipPassedNode, {});
}

TText CTAIBKamikadzing::GetDebugInfo() {
	return MakeText("%s\nenemyspeed %f \n%s", CTAIBaseBehavior::GetDebugInfo().text, f64(m_pActor->GetEnemyApproachFactor(false)),
	                IsOnEnemyFireLine() ? "DANGER" : "ok");
}
