#include "game/ai/behaviours/move/skulk.h"

#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"

void CTAIBSkulk::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fStopDistance);
}

// As if he had no squad, so that ways used by others are allowed.
bool CTAIBSkulk::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	if (!m_pMoveGoal) {
		return false;
	}
	TNodeSearch<TSkulkMovement> search;
	CNodePath* path = SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal);
	if (!path) {
		search.m_pActor = nullptr;
		path = search.Search(m_pActor->GetMaster());
	}
	m_flWrongEnemyNodeSince = -1;
	return TakePath(path, skipPassedNode, m_pActor->AIR_LastEnemyPos(), OneNode::DROP) && m_pPath;
}

// --- A frame

bool CTAIBSkulk::Evaluate() {
	if (UpdateSubBehavior() || GlanceOn()) {
		return true;
	}
	if (!m_pPath) {
		return End(ebrResultError);
	}
	if (m_pActor->AIR_DistToEnemy() < m_fStopDistance) {
		return End(ebrGoalReached);
	}
	m_pActor->AIC_MoveType(EMT_MOVE_WARY); // ready to shoot, whatever his gait was before
	InvalidateNodeDistance();
	if (m_nState == MOVING) {
		if (PassNode()) {
			if (StopAtCover()) {
				return true;
			}
			StandUpAgain();
		}
		if (!MoveOn()) {
			return false;
		}
		if (m_eGlanceState != 0) {
			return true; // he doesn't know where to go, and looks round first
		}
	} else {
		Hide();
	}
	UpdateAttack(2);
	return true;
}

// --- On the way

i32 CTAIBSkulk::FindCover(const TNavNode* node) const {
	return node ? m_pActor->AIR_FindNodeTactic(*node, nullptr, NTF_SAFERS) : -1;
}

bool CTAIBSkulk::StopAtCover() {
	static constexpr u32 PEEKS = 5;
	const i32 cover = FindCover(m_pPrevious);
	if (cover == -1) {
		m_nCoverStops = 0;
		return false;
	}
	m_fHideUntil = g_fAITime + DrawHidingTime();
	TurnTo(m_pActor->AIR_LastEnemyPos());
	m_pActor->AIC_StopMove();
	m_nState = HIDING;
	m_nPeeksLeft = PEEKS;
	m_fNextGlance = 0;
	if ((m_pPrevious->tactics[cover].flags & NTF_DUCK_SAFER) || TossCoin()) {
		m_pActor->AIC_Duck();
	}
	UpdateLookPoint();
	m_nCoverStops++;
	return true;
}

void CTAIBSkulk::StandUpAgain() {
	if (!(m_pActor->m_dwMonsterFlags & MNF_DUCKED) || !m_pCurrent) {
		return;
	}
	const i32 cover = FindCover(m_pCurrent);
	if (cover == -1 || !(m_pCurrent->tactics[cover].flags & NTF_DUCK_SAFER)) {
		m_pActor->AIC_StandUp();
	}
}

bool CTAIBSkulk::MoveOn() {
	if (PathNotActual(m_pActor->AIR_LastEnemyPos())) {
		if (!ChangeGoal()) {
			if (m_nGoalRetries == 0) {
				return End(ebrEnemyDisappear);
			}
			m_nGoalRetries--;
			ResetMoveState();
			return true;
		}
		if (!PlanAgain()) {
			return End(ebrPathNotFound);
		}
	}
	UpdateLookPoint();
	if (m_pCurrent && !MoveAlongPath(true)) {
		return End(ebrResultError);
	}
	return CheckStuckTimeout();
}

bool CTAIBSkulk::PlanAgain() {
	m_pCurrent = m_pActor->GetFrameNode();
	if (m_pCurrent == m_pMoveGoal) {
		m_pCurrent = nullptr;
	}
	return !m_pCurrent || FindNewPath(true);
}

// --- Behind cover

f32 CTAIBSkulk::DrawHidingTime() const {
	return (0.5f + RandomShare()) * m_fHideTime / f32(m_nCoverStops / 2 + 1);
}

void CTAIBSkulk::Hide() {
	static constexpr i32 QUARTER = 8191; // of the range of random numbers
	if (g_fAITime > m_fHideUntil) {
		if (WantsToLeave()) {
			Resume();
			return;
		}
		m_nPeeksLeft--;
		m_fHideUntil = g_fAITime + DrawHidingTime();
	}
	if (!m_pActor->AIR_LastEnemyNoDoubt() && Random() < QUARTER && g_fAITime > m_fNextGlance) {
		if (FindCover(m_pPrevious) == -1) {
			Resume();
		} else {
			PeerOut();
		}
	}
}

// As long as the cover is good, the enemy's view decides.
bool CTAIBSkulk::WantsToLeave() const {
	static constexpr i32 LAST_CHANCE = 1023; // of the range of random numbers; less while he has looks left
	static constexpr f32 LOOKS_AWAY = 60;
	if (m_nPeeksLeft == 0 || Random() < LAST_CHANCE / i32(m_nPeeksLeft) || !m_pActor->AIR_LastEnemyNoDoubt()) {
		return true;
	}
	const f32 toMe = VectorYaw(m_pActor->origin - m_pActor->AIR_LastEnemyPos());
	return std::fabs(WrapDegreesSigned(m_pActor->m_EnemyMemory.vFacing.heading - toMe)) > LOOKS_AWAY || FindCover(m_pPrevious) == -1;
}

void CTAIBSkulk::Resume() {
	m_nState = MOVING;
	const bool seesEnemy = m_pActor->AIR_LastEnemyTrue() || !m_pMoveGoal;
	m_pActor->AIC_SetBodyYaw(m_pActor->AIR_YawToPoint(seesEnemy ? m_pActor->AIR_LastEnemyPos() : m_pMoveGoal->pos));
	m_flNoNodeSince = -1;
	m_flWrongEnemyNodeSince = -1;
	UpdateNodeTime();
}

// To where he remembers the enemy, or anywhere.
void CTAIBSkulk::PeerOut() {
	const bool remembers = TossCoin() ? m_pActor->AIR_LastEnemyActual() : m_pActor->m_EnemyMemory.m_nEnemyMemoryState != EMS_NONE;
	if (remembers && g_fAITime - m_pActor->AIR_LastEnemyTime() < 3 + 2 * RandomShare()) {
		m_pActor->AIC_AimAtPoint(m_pActor->AIR_LastEnemyPos(), 1, true);
		return;
	}
	m_fNextGlance = g_fAITime + 1 + std::floor(2 * RandomShare());
	const f32 limit = m_pActor->GetTopLimit(false);
	m_pActor->AIC_SetBodyYaw(WrapDegrees(m_pActor->m_LegsYaw.current + limit * (2 * RandomShare() - 1)));
}

void CTAIBSkulk::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nState);
	media.Archive(m_fHideUntil);
	media.Archive(m_fHideTime);
	media.Archive(m_fNextGlance);
	media.Archive(m_nPeeksLeft);
	media.Archive(m_nCoverStops);
	media.Archive(m_fStopDistance);
	media.Require(m_nCoverStops >= 0 && (m_nState == MOVING || m_nState == HIDING), "state of a sneaker");
}
