#include "game/ai/behaviours/attack/direct_attack.h"

#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

void CTAIBDirectAttack::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* SIDES[] = {"head", "back", "forward"};
	static constexpr f32 LONGEST = 50000;
	ReadWord(words.GetString(1), SIDES, m_eAttackSide);
	ReadNumber(words, 2, m_fStopDistance, 0, LONGEST);
}

bool CTAIBDirectAttack::Begin() {
	UpdateJumpAllowed();
	if (!PlanToNewGoal()) {
		return m_dwResult == ebrGoalReached && End(m_eGoalResult);
	}
	StartCharge();
	return true;
}

bool CTAIBDirectAttack::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	m_pActor->AIC_MoveType(IsLongRun() ? EMT_MOVE_RUSH : EMT_MOVE_MELEE);
	m_pActor->AIC_StandUp();
	if (GlanceOn()) {
		return true;
	}
	if (!m_pActor->AIR_GetEnemyPtr()) {
		return End(ebrEnemyDisappear);
	}
	if (m_pActor->AIR_LastEnemyTrue() && m_pActor->AIR_DistToEnemy() < m_fStopDistance) {
		return End(ebrGoalReached);
	}
	if (!AreActorAndEnemyOnNodes()) {
		return CTAIBaseBehavior::Evaluate();
	}
	InvalidateNodeDistance();
	if (!(m_pPath ? FollowPath() : SteerAtEnemy())) {
		return false;
	}
	if (m_eGlanceState != 0) {
		return true; // he knows no way, and looks round first
	}
	const bool isEnemyStale = !m_pActor->AIR_LastEnemyActual() && m_pActor->m_EnemyMemory.m_nEnemyMemoryState != EMS_NONE;
	if (isEnemyStale && g_fAITime > m_flGlanceTime) {
		ResetMoveState();
	}
	UpdateAttack(2);
	return true;
}

// --- Without a path: the enemy is near

bool CTAIBDirectAttack::SteerAtEnemy() {
	static constexpr f32 CLOSE = 1000, FAR = 4000;
	const QVec3& enemy = m_pActor->AIR_LastEnemyPos();
	SetMovePoint(enemy);
	UpdateLookPoint();
	SteerToPoint(enemy);
	m_pActor->AIC_BodyYawToEnemy();
	if (MovePointApproached(CLOSE)) {
		m_pActor->AIC_StopMove();
	} else if (GetTurnLeft() < 2 + RandomShare()) {
		ApplyMoveDirectionBits();
	}
	if (m_pActor->AIR_DistToEnemy() <= FAR) {
		return true;
	}
	m_pCurrent = m_pActor->GetFrameNode();
	if (!ChangeGoal() || (m_pCurrent != m_pMoveGoal && !FindNewPath(true))) {
		return End(ebrResultError);
	}
	return true;
}

// --- With a path

bool CTAIBDirectAttack::FollowPath() {
	PassNode();
	if (PathNotActual(m_pActor->AIR_LastEnemyPos())) {
		if (!ChangeGoal()) {
			if (m_nGoalRetries == 0) {
				return End(ebrResultError);
			}
			m_nGoalRetries--;
			ResetMoveState();
			return true;
		}
		if (!PlanAgain()) {
			return false;
		}
	}
	UpdateMovement();
	return ((!m_pCurrent || MoveAlongPath(true)) && CheckStuckTimeout()) || End(ebrResultError);
}

bool CTAIBDirectAttack::PlanAgain() {
	m_pCurrent = m_pActor->GetFrameNode();
	ReleasePath();
	if (m_pCurrent && m_pCurrent == m_pMoveGoal) {
		m_pCurrent = nullptr;
		return End(m_eGoalResult);
	}
	return !m_pCurrent || FindNewPath(true) || End(ebrPathNotFound);
}

bool CTAIBDirectAttack::PathNotActual(const QVec3& target) {
	const bool wantsCone = m_eAttackSide == SIDE_HEAD && !m_bConeSearch && !m_pActor->AIR_LastEnemyNoDoubt() && IsConeUsable();
	return wantsCone || CTAIBaseBehavior::PathNotActual(target);
}

// The goal is the enemy's node, or the last node before an obstacle on the way.
bool CTAIBDirectAttack::ChangeGoal() {
	const CTAIEnemy* enemy = CTAIBaseBehavior::ChangeGoal() ? GetEnemyRecord() : nullptr;
	TEnemyReachment way;
	if (!enemy || !m_pActor->AIR_CanReach(way, *enemy)) {
		return false;
	}
	const bool isBlocked = way.m_shCount < way.m_shFullCount;
	m_eGoalResult = isBlocked ? ebrTargetBeyondReach : ebrGoalReached;
	if (way.m_shCount < 2) {
		m_pMoveGoal = m_pActor->GetFrameNode();
	} else if (isBlocked) {
		m_pMoveGoal = way.m_shBreak >= 0 && way.m_shBreak < g_pGroundNodes->nodeCount ? &g_pGroundNodes->nodes[way.m_shBreak] : nullptr;
	}
	return m_pMoveGoal != nullptr;
}

// May return true without a path, when he is so near that he needs none.
bool CTAIBDirectAttack::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	return TakePath(m_pMoveGoal ? SearchWayToEnemy() : nullptr, skipPassedNode, m_pActor->AIR_LastEnemyPos(), OneNode::DROP);
}

CNodePath* CTAIBDirectAttack::SearchWayToEnemy() {
	static constexpr f32 FORWARD_CONE = 80;
	if (m_eAttackSide == SIDE_FORWARD) {
		return SearchCone(FORWARD_CONE);
	}
	if (m_eAttackSide == SIDE_BACK) {
		TNodeSearch<TContactAttackMovement> search;
		search.m_fApproachRadius = m_pActor->AIR_DistToEnemy();
		search.m_vApproachDir = AngleForward(m_pActor->m_EnemyMemory.vFacing);
		return SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal);
	}
	m_bConeSearch = IsConeUsable();
	if (m_bConeSearch) {
		return SearchCone(m_pActor->m_PathfinderSettings[0]);
	}
	TNodeSearch<TCommonMovement> search;
	return SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal);
}

CNodePath* CTAIBDirectAttack::SearchCone(f32 degrees) {
	TNodeSearch<TDirectAttackMovement> search;
	search.m_fConeCos = f32(std::cos(degrees * RADIANS_PER_DEGREE));
	return SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal);
}

bool CTAIBDirectAttack::IsConeUsable() {
	static constexpr f32 EVERYWHERE = 179.9f;
	return m_pActor->m_PathfinderSettings[0] < EVERYWHERE && GetEnemyVisibility() > 0;
}

// --- The enemy

// How well he is seen; asked only now and then.
i32 CTAIBDirectAttack::GetEnemyVisibility() {
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		m_nEnemyVisibility = GetVisibilityToEnemy();
	} else {
		CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
		CMonster* monster = enemy ? enemy->GetMonster() : nullptr;
		if (monster && g_fAITime < m_fVisibilityCheckTime) {
			return m_nEnemyVisibility;
		}
		m_nEnemyVisibility = monster ? monster->AIT_EvalVisibility(m_pActor) : 0;
	}
	m_fVisibilityCheckTime = g_fAITime + 0.1f + 0.2f * RandomShare();
	return m_nEnemyVisibility;
}

// --- Debugging and saving

TText CTAIBDirectAttack::GetDebugInfo() {
	return MakeText("%s\nenemyspeed %f \n%s", CTAIBaseBehavior::GetDebugInfo().text, m_pActor->GetEnemyApproachFactor(false),
	                IsOnEnemyFireLine() ? "DANGER" : "OK");
}

void CTAIBDirectAttack::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_vSpare);
	media.Archive(m_eAttackSide);
	media.Archive(m_nSpare);
	media.Archive(m_eGoalResult);
	media.Archive(m_bConeSearch);
	media.ArchiveUnsigned(m_nEnemyVisibility);
	media.Archive(m_fVisibilityCheckTime);
	media.Archive(m_fStopDistance);
}
