#include "game/ai/behaviours/move/flee_to_friend.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/parties.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/core/way_distance.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"

void CTAIBFleeToFriend::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fSearchDistance, 1);
}

bool CTAIBFleeToFriend::Begin() {
	static constexpr f32 ON_THE_RUN = 200;
	m_dwState |= AIBS_CHECKTARGETMOVE;
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent || !FindFriend()) {
		return End(ebrResultError);
	}
	LookAhead();
	m_dwState &= ~AIBS_FACELOOKPOINT;
	m_pActor->AIC_StandUp();
	m_pActor->SetArmor(ON_THE_RUN);
	m_bIsProtected = true;
	return true;
}

void CTAIBFleeToFriend::Stop() {
	static constexpr f32 AFTERWARDS = 50;
	if (std::exchange(m_bIsProtected, false)) {
		m_pActor->SetArmor(AFTERWARDS);
	}
	CTAIBaseBehavior::Stop();
}

// --- The friend

// Finds the nearest friend who can be reached.
bool CTAIBFleeToFriend::FindFriend() {
	struct Candidate {
		f32 distance;
		CEntity* entity;
		bool operator<(const Candidate& other) const { return distance > other.distance; } // the nearest on top
	};
	const f32 half = m_fSearchDistance / 2;
	const BBox box = {m_pActor->origin - QVec3{half, half, half}, m_pActor->origin + QVec3{half, half, half}};
	TEntityList near;
	g_pEM->GetEntitiesTouchingInRooms(m_pActor, box, ET_MONSTER, 0, near);
	Candidate heap[TEntityList::CAPACITY];
	Candidate* end = heap;
	for (i32 i = 0; i < near.count; i++) {
		CEntity& entity = *near.entities[i];
		const f32 distance = GetWayDistance(m_pActor->origin, m_pActor->room, entity.origin, entity.room);
		if (distance <= m_fSearchDistance && IsOtherSquadsFriend(entity)) {
			*end++ = {distance, &entity};
			std::push_heap(heap, end);
		}
	}
	for (; end != heap; end--) {
		std::pop_heap(heap, end);
		RememberFriend(*end[-1].entity);
		if (FindNewPath(true)) {
			return true;
		}
	}
	return false;
}

// Friends who are driven by scripts don't count.
bool CTAIBFleeToFriend::IsOtherSquadsFriend(CEntity& entity) const {
	CMonster* other = entity.GetMonster();
	if (!other || (entity.m_dwState & (ESB_DYING | ESB_DELETED)) || !IsFriendParty(i32(m_pActor->m_nParty), i32(other->m_nParty)) ||
	    other->IsScriptDriven()) {
		return false;
	}
	const bool isScripted = entity.m_dwType == ET_ACTOR && static_cast<CActor&>(entity).IsScriptedType();
	return !isScripted && (!other->GetMaster() || other->GetMaster() != m_pActor->GetMaster());
}

void CTAIBFleeToFriend::RememberFriend(const CEntity& other) {
	m_Friend = TEntityRef(&other);
	m_nFriendRoom = other.room;
	m_vFriendPos = other.origin;
}

f32 CTAIBFleeToFriend::GetFriendDistance() const {
	return GetWayDistance(m_pActor->origin, m_pActor->room, m_vFriendPos, m_nFriendRoom);
}

bool CTAIBFleeToFriend::FindNewPath(bool skipPassedNode) {
	static constexpr f32 FARTHEST = 10000;
	CEntity* other = m_Friend.Get();
	m_pMoveGoal = other ? other->GetFrameNode() : nullptr;
	TNodeSearch<TFleeToFriendMovement> search;
	search.ForbidClimbs();
	search.m_vDanger = GetDangerPoint();
	search.SetDangerCurve(50, 1);
	search.m_fNearRadius = 20000;
	search.m_fNearWeight = 10;
	search.m_fMinDangerDist = std::min(Distance(m_pActor->origin, search.m_vDanger) / 2, FARTHEST);
	search.m_fMaxTravel = m_fSearchDistance;
	return SearchPath(search, skipPassedNode, other ? other->origin : QVec3{});
}

// --- On the run

bool CTAIBFleeToFriend::Evaluate() {
	m_pActor->AIC_MoveType(EMT_MOVE_RUN);
	InvalidateNodeDistance();
	if (m_pPath && !m_pCurrent) {
		return Arrive();
	}
	StepAlongPath();
	if (const CEntity* other = m_Friend.Get()) {
		RememberFriend(*other);
	}
	if (g_fAITime > m_fCheckTime) {
		m_fCheckTime = g_fAITime + 1 + RandomShare() / 2;
		if (GetFriendDistance() < m_fArriveDistance) {
			return Arrive();
		}
	}
	if (PathNotActual(m_vFriendPos)) {
		if (!PlanFromHere()) {
			return false;
		}
		if (m_pCurrent) {
			LookAhead();
		}
	}
	UpdateMovement();
	if (m_nRunToNode == -1 && m_pActor->m_nBodyType != ABT_CRABLIKE) {
		m_dwState &= ~AIBS_FACELOOKPOINT;
	}
	return WalkAndShoot();
}

void CTAIBFleeToFriend::StepAlongPath() {
	if (!m_pPath || !PassNode()) {
		return;
	}
	if (m_nRunToNode == -1) {
		LookAhead();
	} else if (!m_pCurrent || m_pCurrent->id == m_nRunToNode) {
		m_nRunToNode = -1;
		PauseLookAhead();
	}
}

void CTAIBFleeToFriend::PauseLookAhead() {
	m_fLookAheadTime = g_fAITime + 5 + RandomShare();
}

// Follows the path as long as it goes straight on.
void CTAIBFleeToFriend::LookAhead() {
	static constexpr f32 SAME_PLACE = 0.00001f;
	static const f32 STRAIGHT = f32(std::cos(20 * RADIANS_PER_DEGREE));
	if (m_nRunToNode == -1 && g_fAITime < m_fLookAheadTime) {
		return;
	}
	m_nRunToNode = -1;
	const i32 ahead = m_pPath->m_nCount - m_pPath->m_nCursor - 1;
	if (ahead < 2) {
		m_nRunToNode = m_pPath->m_ppNodes[m_pPath->m_nCount - 1]->id;
		return;
	}
	QVec3 from = m_pActor->origin;
	QVec3 way = m_pCurrent ? m_pCurrent->pos - from : QVec3{};
	f32 length = VectorLength(way);
	i32 last = -1;
	for (i32 i = 0; i < ahead && length > SAME_PLACE; i++) {
		const TNavNode& node = *m_pPath->m_ppNodes[m_pPath->m_nCursor + i];
		const QVec3 step = node.pos - from;
		if (VectorLength(step) > SAME_PLACE) {
			if ((node.flags & NNF_ACCURATE) || CosineBetween(step, way) < STRAIGHT) {
				break;
			}
			length += VectorLength(step);
			last = node.id;
			from = node.pos;
			way = step;
		}
	}
	if (length >= m_fStraightMin) {
		m_nRunToNode = last;
	}
	if (m_nRunToNode == -1) {
		PauseLookAhead();
	}
}

bool CTAIBFleeToFriend::Arrive() {
	CEntity* entity = m_Friend.Get();
	CMonster* other = entity && entity->m_dwType == ET_ACTOR ? entity->GetMonster() : nullptr;
	if (other && other->GetMaster() && m_pActor->GetMaster()) {
		other->GetMaster()->ShareEnemies(*m_pActor->GetMaster());
	}
	return End(ebrGoalReached);
}

// --- Debugging and saving

void CTAIBFleeToFriend::DebugDraw(bool drawPath) {
	static constexpr u32 WHITE = 0xFFFFFFFF;
	CTAIBaseBehavior::DebugDraw(drawPath);
	if (gm->pRender && m_nRunToNode >= 0 && m_nRunToNode < g_pGroundNodes->nodeCount) {
		gm->pRender->DrawLine(&g_pGroundNodes->nodes[m_nRunToNode].pos, &m_pActor->origin, WHITE);
	}
}

TText CTAIBFleeToFriend::GetDebugInfo() {
	return MakeText("%s\n%s\n%d", CTAIBaseBehavior::GetDebugInfo().text, GetDirectionName(m_eMoveDir), m_nRunToNode);
}

void CTAIBFleeToFriend::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fSearchDistance);
	media.Archive(m_fArriveDistance);
	media.Archive(m_fCheckTime);
	ArchiveUidFirst(m_Friend, media);
	media.ArchiveUnsigned(m_nFriendRoom);
	media.Archive(m_vFriendPos);
	media.Archive(m_fStraightMin);
	media.ArchiveUnsigned(m_nRunToNode);
	media.Archive(m_fLookAheadTime);
	if (!media.saving) {
		m_bIsProtected = HasBegun();
	}
}
