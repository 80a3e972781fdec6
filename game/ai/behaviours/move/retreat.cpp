#include "game/ai/behaviours/move/retreat.h"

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
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"

// --- The searches

// Where none leads to the danger, as when the nearest node is on top of a bench, the straight distance.
static f32 GetWayToDanger(TNavNode& from, const QVec3& danger) {
	const f32 way = PathLength(&from, g_pGroundNodes->FindNode(danger), true);
	return way >= 0 ? way : Distance(from.pos, danger);
}

// A node that is too near to the danger or to him is where the next try begins. That may lead to and fro, so the last try begins where he is,
// and only takes a node that is far enough away in a straight line.
TNavNode* FindSafeNode(CActor& actor, TNavNode* start, const QVec3& danger, f32 length, f32 leastDistance, f32 leastWay,
                       u16 forbiddenLinks) {
	static constexpr i32 ATTEMPTS = 3;
	static constexpr f32 FARTHEST = 5000;
	TNavNode *const dangerNode = g_pGroundNodes->FindNode(danger), *const first = start;
	for (i32 attempt = 0; attempt <= ATTEMPTS; attempt++) {
		const bool isLast = attempt == ATTEMPTS && dangerNode;
		start = isLast ? first : start;
		TNodeSearch<TAwayMovement> search;
		search.m_pActor = &actor;
		search.m_pStartNode = start;
		search.m_wForbiddenLinks |= forbiddenLinks;
		search.SetActorBounds(actor);
		search.SetDangerCurve(50, 1);
		search.m_vDanger = isLast ? dangerNode->pos : danger;
		search.m_fMinGoalDist = isLast ? leastDistance : 0;
		search.m_fMinDangerDist = std::min(Distance(actor.origin, danger) / 2, FARTHEST);
		search.m_fWantedTravel = length;
		search.m_nForbiddenNodes = NNF_DOOR | NNF_NOSTOP;
		TNavNode* found = search.SearchNode();
		if (!found || found == start) {
			return nullptr;
		}
		start = found;
		if (GetWayToDanger(*start, danger) >= leastDistance && PathLength(first, start, true) >= leastWay) {
			return start;
		}
	}
	return nullptr;
}

CNodePath* FindWayRoundDanger(CActor& actor, TNavNode* start, TNavNode* goal, const QVec3& danger, u16 forbiddenLinks) {
	static constexpr f32 DEARER_WITHIN = 10000;
	TNodeSearch<TDangerDistMovement> search;
	search.m_pActor = &actor;
	search.m_pStartNode = start;
	search.m_pGoalNode = goal;
	search.m_wForbiddenLinks |= forbiddenLinks;
	search.SetActorBounds(actor);
	search.PrepareLocksIf(true);
	search.SetDangerCurve(50, 1);
	search.m_vDanger = danger;
	search.m_fNearRadius = DEARER_WITHIN;
	return search.Search(actor.GetMaster());
}

// --- What both kinds share

void CTAIBRetreat::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fSafeDistance, 1);
	ReadNumber(words, 2, m_fRetreatDistance, 1);
}

bool CTAIBRetreat::Begin() {
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
	m_vStartPos = m_pActor->origin;
	if (!PlanFromNode()) {
		return false;
	}
	m_dwState &= ~AIBS_FACELOOKPOINT;
	m_pActor->AIC_StandUp();
	return true;
}

const CTAIEnemy* CTAIBRetreat::FindNearestEnemy() const {
	const CTAIMaster* squad = m_pActor->GetMaster();
	if (!squad) {
		return nullptr;
	}
	const CTAIEnemy* nearest = nullptr;
	const auto getDistance = [this](const CTAIEnemy& enemy) { return Distance(enemy.m_vPos, m_pActor->origin); };
	for (i32 slot : squad->m_Enemies) {
		const CTAIEnemy& enemy = squad->m_Enemies[slot];
		nearest = nearest && getDistance(*nearest) <= getDistance(enemy) ? nearest : &enemy;
	}
	return nearest;
}

// From the middle between two enemies he would run to one.
QVec3 CTAIBRetreat::GetDanger() const {
	const CTAIMaster* squad = m_pActor->GetMaster();
	const i32 slot = squad ? squad->FindEnemyByUID(m_nFledEnemy) : -1;
	const CTAIEnemy* enemy = slot != -1 ? &squad->m_Enemies[slot] : FindNearestEnemy();
	return enemy ? enemy->m_vPos : GetDangerPoint();
}

f32 CTAIBRetreat::GetDangerDistance() const {
	const CTAIEnemy* nearest = FindNearestEnemy();
	return Distance(m_pActor->origin, nearest ? nearest->m_vPos : GetDangerPoint());
}

f32 CTAIBRetreat::GetAngleToDanger() const {
	const QVec3& here = m_pActor->origin;
	return std::acos(std::clamp(CosineBetween(m_pSafeNode->pos - here, GetDanger() - here), -1.0f, 1.0f)) * 57.29578f;
}

bool CTAIBRetreat::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	const CTAIEnemy* nearest = FindNearestEnemy();
	m_nFledEnemy = nearest ? nearest->m_Entity.uid : EntityUid::None;
	const QVec3 danger = GetDanger();
	m_pSafeNode = FindSafeNode(*m_pActor, m_pCurrent, danger, GetWantedLength(), m_fSafeDistance, m_fRetreatDistance, GetForbiddenLinks());
	m_pPath = m_pSafeNode ? FindWayRoundDanger(*m_pActor, m_pCurrent, m_pSafeNode, danger, GetForbiddenLinks()) : nullptr;
	if (!m_pPath || m_pPath->m_fTotalLength < m_fRetreatDistance) {
		ReleasePath();
		return false;
	}
	m_fPlannedAngle = GetAngleToDanger();
	return TakePath(m_pPath, skipPassedNode, {}, OneNode::DROP);
}

// The danger has come too near to where he goes.
bool CTAIBRetreat::IsSafeNodeLost() {
	if (!m_pSafeNode || GetWayToDanger(*m_pSafeNode, GetDanger()) >= m_fSafeDistance) {
		return false;
	}
	m_pSafeNode = nullptr;
	return true;
}

bool CTAIBRetreat::WalkAway() {
	if (GetDangerDistance() > m_fSafeDistance && Distance(m_pActor->origin, m_vStartPos) > m_fRetreatDistance) {
		return End(ebrGoalReached);
	}
	if (PathNotActual({})) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (m_pCurrent && !FindNewPath(true)) {
			return End(ebrPathNotFound);
		}
		if (m_pCurrent && !m_pPath) {
			return End(ebrGoalReached);
		}
	}
	UpdateMovement();
	return true;
}

void CTAIBRetreat::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fSafeDistance);
	media.Archive(m_fRetreatDistance);
	media.Archive(m_vStartPos);
	media.Archive(m_fPlannedAngle);
	g_pGroundNodes->ArchiveNodeRef(media, m_pSafeNode);
}

// --- With the face to the enemy

f32 CTAIBBackMove::GetWantedLength() const {
	return std::max(m_fSafeDistance, m_fRetreatDistance);
}

bool CTAIBBackMove::FindNewPath(bool skipPassedNode) {
	m_vStartPos = m_pActor->origin;
	return CTAIBRetreat::FindNewPath(skipPassedNode);
}

bool CTAIBBackMove::PathNotActual(const QVec3& target) {
	static constexpr f32 TOWARDS_WAY = 10;
	if (m_pSafeNode && m_fPlannedAngle - GetAngleToDanger() > TOWARDS_WAY) {
		m_pSafeNode = nullptr;
		return true;
	}
	return IsSafeNodeLost() || CTAIBaseBehavior::PathNotActual(target);
}

bool CTAIBBackMove::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	if (!m_pPath) {
		return End(ebrGoalReached);
	}
	InvalidateNodeDistance();
	PassNode();
	if (!WalkAway()) {
		return false;
	}
	return WalkAndShoot();
}

TText CTAIBBackMove::GetDebugInfo() {
	return MakeText("%s\n%s", CTAIBaseBehavior::GetDebugInfo().text, GetDirectionName(m_eMoveDir));
}

// --- Running

void CTAIBFallBack::SetParametrs(const CVarsContainer& words) {
	CTAIBRetreat::SetParametrs(words);
	if (words.count <= 3) {
		return;
	}
	if (const CEntity* danger = g_pEM->FindEntityByName(words.GetString(3))) {
		m_Danger = TEntityRef(danger);
	} else {
		TellOfBadWords(MakeText("Can't find entity by name '%s'", words.GetString(3)).text);
	}
}

QVec3 CTAIBFallBack::GetDanger() const {
	const CEntity* danger = m_Danger.Get();
	return danger ? danger->origin : CTAIBRetreat::GetDanger();
}

f32 CTAIBFallBack::GetDangerDistance() const {
	return m_Danger.Get() ? m_pActor->GetDistanceTo(m_Danger.GetIndex()) : CTAIBRetreat::GetDangerDistance();
}

f32 CTAIBFallBack::GetWantedLength() const {
	static constexpr f32 RESERVE = 1.5f;
	const f32 safe = RESERVE * m_fSafeDistance;
	return m_fRetreatDistance > safe ? RESERVE * m_fRetreatDistance : safe;
}

u16 CTAIBFallBack::GetForbiddenLinks() const {
	return NLF_CLIMB;
}

bool CTAIBFallBack::Evaluate() {
	m_pActor->AIC_MoveType(EMT_MOVE_RUNWARY);
	if (!m_pPath) {
		return End(ebrGoalReached);
	}
	InvalidateNodeDistance();
	if (PassNode() && !m_pCurrent) {
		return End(ebrGoalReached);
	}
	if (!WalkAway()) {
		return false;
	}
	m_dwState &= m_pActor->m_nBodyType == ABT_CRABLIKE ? ~0u : ~AIBS_FACELOOKPOINT;
	return WalkAndShoot();
}

void CTAIBFallBack::ArchiveLater(CMedia& media) {
	CTAIBRetreat::ArchiveLater(media);
	ArchiveRef(m_Danger, media);
}

TText CTAIBFallBack::GetDebugInfo() {
	return MakeText("%s\n%s SafeNode: %d", CTAIBaseBehavior::GetDebugInfo().text, GetDirectionName(m_eMoveDir),
	                m_pSafeNode ? m_pSafeNode->id : -1);
}
