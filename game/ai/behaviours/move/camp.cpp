// Chooses the camper point with the lowest score: it should be near, face the direction from which the enemy comes, and be
// reached before the enemy passes it. The enemy's way to a point is only searched if the point can still win.
#include "game/ai/behaviours/move/camp.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/text/text_tools.h"

void CTAIBCamp::SetParametrs(const CVarsContainer& words) {
	static constexpr f32 LEAST_RING = 1000, RING = 2000;
	ReadNumber(words, 1, m_fSearchRadius, 5000);
	ReadNumber(words, 2, m_fMinDistance, 1000);
	if (words.count > 2 && m_fSearchRadius - m_fMinDistance < LEAST_RING) {
		m_fSearchRadius = m_fMinDistance + RING;
	}
	ReadNumber(words, 3, m_fMinEnemyPath, 2000);
	ReadNumber(words, 4, m_fWaitTime, 2);
	ReadNumber(words, 5, m_fAttackTime, 1);
	ReadNumber(words, 6, m_fRepeatTime, 0);
	ReadLookMode(words, 7, m_eLookMode);
	ReadNumber(words, 8, m_fWeightDistance, 0);
	ReadNumber(words, 9, m_fWeightFacing, 0);
	ReadNumber(words, 10, m_fWeightLead, 0);
	ReadNumber(words, 11, m_fWeightAway, 0);
	ReadNumber(words, 12, m_fConeCos, 0);
}

bool CTAIBCamp::Begin() {
	m_dwState = (m_dwState & ~(AIBS_CHECKTARGETMOVE | AIBS_FACELOOKPOINT)) | AIBS_GLANCECROUCHOK;
	UpdateJumpAllowed();
	m_fConeCos = f32(std::cos(m_fConeCos * RADIANS_PER_DEGREE));
	if (!ChangeGoal() || !m_pActor->GetFrameNode()) {
		return End(ebrResultError);
	}
	if (!PlanFromHere()) {
		return false;
	}
	if (!m_pCurrent) {
		EnterWait();
	}
	m_pActor->AIC_StandUp();
	return true;
}

bool CTAIBCamp::Evaluate() {
	const bool attacks = m_eCampState == ATTACK;
	m_pActor->AIC_MoveType(EMT_MOVE_RUNWARY);
	if ((m_eCampState == MOVE && !MoveStep()) || (m_eCampState == WAIT && !WaitStep())) {
		return false;
	}
	if (attacks) {
		AttackStep();
	}
	UpdateAttack(attacks ? 0 : 2);
	return true;
}

// --- The camper point

struct CTAIBCamp::Choice {
	TNavNode* node = nullptr;
	i32 tactic = -1;
	f32 score = std::numeric_limits<f32>::max();
};

// He keeps his place as long as he can have it.
bool CTAIBCamp::ChangeGoal() {
	if (m_pMoveGoal && IsFree(*m_pMoveGoal)) {
		return true;
	}
	if (!m_pActor->AIR_LastEnemyNode()) {
		return false;
	}
	NormalizeWeights();
	Candidate candidates[MOST_CANDIDATES];
	const i32 count = CollectCandidates(candidates);
	Choice best;
	for (i32 i = 0; i < count; i++) {
		ScoreCamperPoints(best, candidates[i]);
	}
	if (best.node) {
		m_pMoveGoal = best.node;
		m_nTactic = best.tactic;
	}
	return best.node != nullptr;
}

void CTAIBCamp::NormalizeWeights() {
	static constexpr f32 NOTHING = 0.001f, USUAL[] = {0.2f, 0.2f, 0.3f, 0.3f};
	f32* const weights[] = {&m_fWeightDistance, &m_fWeightFacing, &m_fWeightLead, &m_fWeightAway};
	const f32 sum = m_fWeightDistance + m_fWeightFacing + m_fWeightLead + m_fWeightAway;
	for (size_t i = 0; i < std::size(weights); i++) {
		*weights[i] = sum > NOTHING ? *weights[i] / sum : USUAL[i];
	}
}

bool CTAIBCamp::IsFree(const TNavNode& node) const {
	const CTAIMaster* squad = m_pActor->GetMaster();
	return !m_pActor->AIR_IsNodeOccupied(node) && (!squad || squad->CountFriendsNearNode(m_pActor->m_nMasterSlot, node) == 0);
}

i32 CTAIBCamp::CollectCandidates(Candidate* candidates) const {
	CNodeStorage& ground = *g_pGroundNodes;
	const QVec3 awayFromEnemy = -m_pActor->AIR_DirToEnemy();
	TNavNode* start = m_pActor->GetFrameNode();
	i32 count = 0, tactics = 0;
	const COpenListUse use;
	ground.FloodRadius(start, m_fSearchRadius, 0);
	while (TNavNode* node = tactics < MOST_CANDIDATES ? ground.FloodRadiusNext(m_fSearchRadius, 0) : nullptr) {
		const f32 way = ground.ways[node->id];
		const f32 away = CosineBetween(node->pos - m_pActor->origin, awayFromEnemy);
		if (!(node->flags & NNF_CAMPER) || way < m_fMinDistance || away < m_fConeCos || !IsFree(*node)) {
			continue;
		}
		Candidate candidate = {node, 0, way, away};
		for (i32 i = 0; i < node->tacticCount && tactics < MOST_CANDIDATES; i++) {
			if (node->tactics[i].flags & NTF_CAMPER) {
				candidate.tactics = i + 1;
				tactics++;
			}
		}
		if (candidate.tactics) {
			candidates[count++] = candidate;
		}
	}
	return count;
}

void CTAIBCamp::ScoreCamperPoints(Choice& best, const Candidate& candidate) const {
	static constexpr f32 SLOWEST = 1000; // a standing enemy will start to run
	static constexpr f32 LEAST_WALK = 1000, LEAST_DISTANCE = 1, LOOKS_THERE = 0.17f;
	const TNavNode& node = *candidate.node;
	const f32 ownSpeed = std::max(m_pActor->m_flVelocity, SLOWEST);
	const f32 enemyWalks = std::max(candidate.way * m_pActor->m_EnemyMemory.fSpeed / ownSpeed, LEAST_WALK);
	QVec3 comesFrom;
	bool isWayKnown = false;
	for (i32 i = 0; i < candidate.tactics; i++) {
		const TNavTactic& tactic = node.tactics[i];
		const f32 enemyDistance = Distance(m_pActor->AIR_LastEnemyPos(), node.pos + tactic.dir * tactic.distance);
		const f32 lead = enemyWalks / std::max(enemyDistance, LEAST_DISTANCE);
		const f32 atLeast = m_fWeightDistance * candidate.way / m_fSearchRadius + m_fWeightLead * lead + m_fWeightAway * candidate.away;
		if (!(tactic.flags & NTF_CAMPER) || atLeast >= best.score) {
			continue;
		}
		if (!isWayKnown && !FindEnemyApproach(node, enemyWalks, &comesFrom)) {
			return;
		}
		isWayKnown = true;
		const f32 facing = CosineBetween(tactic.dir, comesFrom);
		const f32 score = atLeast + m_fWeightFacing * (1 - facing);
		if (facing >= LOOKS_THERE && score < best.score) {
			best = {candidate.node, i, score};
		}
	}
}

// The vector from the node to the enemy's place on his way there, after he has walked that far. False when he has no way,
// or a way that is too short.
bool CTAIBCamp::FindEnemyApproach(const TNavNode& node, f32 walked, QVec3* comesFrom) const {
	TNodeSearch<TNodeMovement> search;
	search.m_pStartNode = m_pActor->AIR_LastEnemyNode();
	search.m_pGoalNode = &g_pGroundNodes->nodes[node.id];
	CNodePath* way = search.Search(nullptr);
	if (!way) {
		return false;
	}
	const bool isLong = way->m_fTotalLength >= m_fMinEnemyPath;
	const TNavNode* enemy = way->Advance();
	while (way->m_fTravelled < walked && way->m_nCursor < way->m_nCount) {
		enemy = way->Advance();
	}
	*comesFrom = enemy->pos - node.pos;
	::ReleasePath(way);
	return isLong;
}

bool CTAIBCamp::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TDangerDistMovement> search;
	search.ForbidClimbs();
	search.m_vDanger = GetDangerPoint();
	search.SetDangerCurve(50, 1);
	search.m_fNearRadius = 10000;
	search.m_fMinDangerDist = 5000;
	return SearchPath(search, skipPassedNode, {});
}

// --- Going there

bool CTAIBCamp::MoveStep() {
	InvalidateNodeDistance();
	PassNode();
	if (!m_pCurrent) {
		EnterWait();
		return true;
	}
	if (PathNotActual({})) {
		if (!ChangeGoal()) {
			return End(ebrResultError);
		}
		if (!PlanFromHere()) {
			return false;
		}
		if (m_pActor->GetFrameNode() == m_pMoveGoal) {
			EnterWait();
			return true;
		}
	}
	UpdateMovement();
	return WalkOn();
}

// --- Being there

void CTAIBCamp::EnterWait() {
	m_eCampState = WAIT;
	SetResult(ebrReady);
	m_fWaitTime += g_fAITime;
	m_pActor->AIC_StopMove();
	m_pActor->CountAsStanding();
}

bool CTAIBCamp::TellWhenOver(f32& end) {
	if (g_fAITime <= end) {
		return false;
	}
	SetResult(ebrTimeLeave);
	end = g_fAITime + m_fRepeatTime;
	return true;
}

bool CTAIBCamp::WaitStep() {
	if (!m_pMoveGoal) {
		return End(ebrResultError);
	}
	TellWhenOver(m_fWaitTime);
	if (m_pActor->AIR_LastEnemyTrue()) {
		m_eCampState = ATTACK;
		m_fAttackEnd = g_fAITime + m_fAttackTime;
		SetResult(ebrEnemyDetected);
		return true;
	}
	LookOut();
	return true;
}

// Looks towards a new alarm, or otherwise in the direction of the camper point.
void CTAIBCamp::LookOut() {
	QVec3 point, centre;
	i32 alarmKind = eatNone;
	LookAround(&point, &alarmKind);
	if (m_nLookAroundState != 0) {
		point = m_pMoveGoal->pos;
		if (m_nTactic >= 0 && m_nTactic < m_pMoveGoal->tacticCount) {
			const TNavTactic& tactic = m_pMoveGoal->tactics[m_nTactic];
			point += tactic.dir * tactic.distance;
		}
	}
	m_pActor->GetCenterOffset(centre);
	point += centre;
	m_pActor->AIC_SetLegsYaw(m_pActor->AIR_YawToPoint(point), 0);
	m_pActor->AIC_BodyYawToLegs();
	m_pActor->AIC_SetAimPitch(m_pActor->AIR_PitchToPoint(point));
}

void CTAIBCamp::AttackStep() {
	if (!TellWhenOver(m_fAttackEnd)) {
		TellWhenOver(m_fWaitTime);
	}
	if (!m_pActor->AIR_LastEnemyNoDoubt()) {
		SetResult(ebrEnemyDisappear);
		m_eCampState = WAIT;
		return;
	}
	m_pActor->AIC_LegsYawToEnemy();
	LookStraight();
}

// --- Debugging and saving

TText CTAIBCamp::GetDebugInfo() {
	static constexpr const char* STATES[] = {"move", "wait", "attack"};
	return MakeText("%s\n%s\n%s\n%.2f", CTAIBaseBehavior::GetDebugInfo().text,
	                m_eCampState < std::size(STATES) ? STATES[m_eCampState] : "unknow",
	                m_pActor->m_dwActorState & AISS_ALARMCHANGED ? "NEW ALRAM" : "old alarm", f64(m_pActor->m_EnemyMemory.fSpeed));
}

void CTAIBCamp::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eCampState);
	media.ArchiveUnsigned(m_nTactic);
	media.Archive(m_fWaitTime);
	media.Archive(m_eCampState == ATTACK ? m_fAttackEnd : m_fAttackTime);
	for (f32 CTAIBCamp::*value : {&CTAIBCamp::m_fConeCos, &CTAIBCamp::m_fSearchRadius, &CTAIBCamp::m_fMinDistance,
	                              &CTAIBCamp::m_fMinEnemyPath, &CTAIBCamp::m_fRepeatTime, &CTAIBCamp::m_fWeightDistance,
	                              &CTAIBCamp::m_fWeightFacing, &CTAIBCamp::m_fWeightLead, &CTAIBCamp::m_fWeightAway}) {
		media.Archive(this->*value);
	}
	media.Require(m_eCampState <= ATTACK, "state of a behaviour");
}

void CTAIBCamp::ArchiveLater(CMedia& media) {
	CTAIBaseBehavior::ArchiveLater(media);
	media.Archive(m_fAttackTime);
}
