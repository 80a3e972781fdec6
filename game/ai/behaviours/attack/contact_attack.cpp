#include "game/ai/behaviours/attack/contact_attack.h"

#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/text/text_tools.h"

void CTAIBContactAttack::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* CONTROLS[] = {"notcontrolmovetype", "controlmovetype"};
	static constexpr const char* SIDES[] = {"head", "back"};
	ReadWord(words.GetString(1), CONTROLS, m_bControlMoveType);
	ReadWord(words.GetString(2), SIDES, m_eAttackSide);
}

bool CTAIBContactAttack::Begin() {
	UpdateJumpAllowed();
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
	if (!PlanToNewGoal()) {
		return false;
	}
	m_dwState = (m_dwState & ~AIBS_FACELOOKPOINT) | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	ChooseGait();
	return true;
}

void CTAIBContactAttack::ChooseGait() {
	static constexpr f32 FAR = 4000;
	const bool isFar = Distance(m_pActor->origin, m_pActor->AIR_LastEnemyPos()) > FAR;
	m_pActor->AIC_MoveType(IsEnemyPlayer() || isFar ? EMT_MOVE_MELEE : EMT_MOVE_RERUN);
}

bool CTAIBContactAttack::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_bControlMoveType && m_pActor->m_nMoveType != EMT_MOVE_MELEE) {
		ChooseGait();
	} else if (m_bControlMoveType) {
		m_pActor->AIC_MoveType(EMT_MOVE_MELEE); // he doesn't change this gait any more
	}
	if (!AreActorAndEnemyOnNodes()) {
		return CTAIBaseBehavior::Evaluate();
	}
	InvalidateNodeDistance();
	if (TryJumpAtEnemy()) {
		m_dwState |= AIBS_PATHNOTACTUAL;
	}
	if (!(m_dwState & AIBS_PATHNOTACTUAL)) {
		PassNode();
	}
	if (PathNotActual({}) && !PlanAgain()) {
		return false;
	}
	if (!RunsSquarely()) {
		m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	}
	UpdateMovement();
	return WalkAndShoot();
}

bool CTAIBContactAttack::PlanAgain() {
	if (!ChangeGoal()) {
		return End(ebrResultError);
	}
	m_pCurrent = m_pActor->GetFrameNode();
	ReleasePath();
	if (!m_pCurrent) {
		return true;
	}
	// The search steps on to the next node. When that is the goal, he still has to run there.
	const bool isThere = m_pCurrent == m_pMoveGoal;
	if (!isThere && !FindNewPath(true)) {
		return End(ebrPathNotFound);
	}
	if (isThere || !m_pPath) {
		m_pCurrent = nullptr;
		return End(ebrGoalReached);
	}
	return true;
}

// Straight to the next node, and with the enemy ahead.
bool CTAIBContactAttack::RunsSquarely() {
	const f32 limit = ai_rushangledifflimit.Float();
	f32 turn = GetTurnLeft();
	if (m_pCurrent) {
		QVec3 forward;
		m_pActor->GetForward(forward);
		turn = f32(std::acos(CosineBetween(forward, m_pCurrent->pos - m_pActor->origin)) * DEGREES_PER_RADIAN);
	}
	return turn <= limit && std::fabs(WrapDegreesSigned(m_pActor->AIR_YawToEnemy() - m_pActor->angles.heading)) <= limit;
}

// Only at full speed, and when he runs straight at the enemy.
bool CTAIBContactAttack::TryJumpAtEnemy() {
	static constexpr f32 FULL_SPEED = 0.7f, STRAIGHT = 5;
	if (!m_pActor->AIR_CanJump() || m_pActor->m_fOwnSpeedEstimate < FULL_SPEED * m_pActor->m_flVelocity) {
		return false;
	}
	const f32 distance = VectorLength(m_pActor->AIR_VectorToEnemy());
	if (distance < m_pActor->GetCurrentWeaponValue(1) || distance > m_pActor->m_JumpParameters[2] ||
	    std::fabs(WrapDegreesSigned(m_pActor->m_LegsYaw.target - m_pActor->AIR_YawToEnemy())) > STRAIGHT) {
		return false;
	}
	DoJump();
	return true;
}

bool CTAIBContactAttack::CheckSubBehaviors() {
	return StartByRules(
		*this,
		{{behavior_deathshock}, {behavior_climb, ClimbLine}, {behavior_shellshock}, {behavior_fleefromprojectile}, {behavior_firing}});
}

// --- The way

// It must end where he can strike.
bool CTAIBContactAttack::PathNotActual(const QVec3& target) {
	return CTAIBaseBehavior::PathNotActual(target) ||
	       Distance(m_pPath->m_ppNodes[m_pPath->m_nCount - 1]->pos, m_pActor->AIR_LastEnemyPos()) > m_pActor->GetCurrentWeaponValue(1);
}

bool CTAIBContactAttack::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	if (!m_pMoveGoal || m_eAttackSide > SIDE_BACK) {
		return false;
	}
	const auto search = [&](auto& way) {
		way.m_pActor = m_pActor;
		way.m_pStartNode = m_pCurrent;
		way.m_pGoalNode = m_pMoveGoal;
		way.SetActorBounds(*m_pActor);
		way.PrepareLocksIf(true);
		return TakePath(way.Search(m_pActor->GetMaster()), skipPassedNode, {}, OneNode::DROP);
	};
	if (m_eAttackSide == SIDE_HEAD) {
		TNodeSearch<TCommonMovement> way;
		return search(way);
	}
	TNodeSearch<TContactAttackMovement> way;
	way.m_fApproachRadius = m_pActor->AIR_DistToEnemy();
	way.m_vApproachDir = AngleForward(m_pActor->m_EnemyMemory.vFacing);
	return search(way);
}

// --- Debugging and saving

TText CTAIBContactAttack::GetDebugInfo() {
	return MakeText("%s\nenemyspeed %f \n%s %s", CTAIBaseBehavior::GetDebugInfo().text, f64(m_pActor->GetEnemyApproachFactor(false)),
	                IsOnEnemyFireLine() ? "DANGER" : "ok", m_bControlMoveType ? "ControlMoveType" : "PassiveMoveType");
}

void CTAIBContactAttack::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eAttackSide);
	media.Archive(m_bControlMoveType);
}
