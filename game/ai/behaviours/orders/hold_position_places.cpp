// Where he fights: the search for cover, and how far he may go from his post.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/behaviours/orders/hold_position.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/physics/shadows/monster_shadow.h"

// --- Cover

// The tactics for which he has animations and weapons.
void CTAIBHoldPosition::GetUsableTactics(u32& wanted, u32& refused) {
	wanted = GetPossibleSafers(*m_pActor);
	refused = GetImpossibleSafers(*m_pActor) | (CanUseGunAttack() ? 0u : u32(NTF_SHOOT_ONLY)) |
	          (CanUseGrenadeAttack() ? 0u : u32(NTF_GRENADE_ONLY));
}

static bool IsBehindCover(const CEntity* enemy) {
	const auto* actor = enemy && enemy->m_dwType == ET_ACTOR ? static_cast<const CActor*>(enemy) : nullptr;
	return actor && actor->m_nMoveType >= EMT_MOVE_DUCKTRICK && actor->m_nMoveType <= EMT_MOVE_WALLARMATTACK;
}

bool CTAIBHoldPosition::ChangeGoal() {
	static constexpr f32 ELSEWHERE = 500, DETOUR = 4;
	if (!m_pActor->HasEnemy() || (!CanUseGunAttack() && !CanUseGrenadeAttack())) {
		return false;
	}
	TNodeSearch<TNearTPMovement> search;
	search.SetActor(*m_pActor);
	search.m_fMaxTravel = std::min(m_fHoldRadius, DETOUR * m_pActor->AIR_DistToEnemy());
	search.m_fMinTravel = m_bRushNeeded ? ELSEWHERE : 0;
	search.m_bNearMissOk = IsBehindCover(m_pActor->AIR_GetEnemyPtr());
	GetUsableTactics(search.m_nTacticMask, search.m_nForbiddenTactics);
	TNavNode* cover = search.SearchNode();
	return TakeGoal(cover && MayFightAt(cover->pos) ? cover : nullptr);
}

// After a search without success he rests, because the result won't change soon.
bool CTAIBHoldPosition::FindSaferNearMark() {
	static constexpr f32 REST = 0.5f, LEAST = 1000, AT_COVER = 500;
	CEntity* marker = m_Marker.Get();
	if (!marker || HasLeftMarker() || g_fAITime < m_fNextMarkerSearch || (!CanUseGunAttack() && !CanUseGrenadeAttack())) {
		return false;
	}
	TNodeSearch<TSaferMovement> search;
	search.m_pActor = m_pActor;
	const TNavNode* nearest = m_pActor->GetFrameNode();
	const bool isCutOff = nearest && IsBehindWall(m_pActor->origin, *nearest) && !FindWayOut();
	search.m_pStartNode = isCutOff ? nullptr : m_pActor->GetFrameNode();
	search.m_vTarget = marker->origin;
	search.m_bUseTacticDir = true;
	marker->GetForward(search.m_vTacticDir);
	search.m_fMinTravel = search.m_fMinProjection = LEAST;
	search.m_fMaxTravel = m_fHoldRadius;
	GetUsableTactics(search.m_nTacticMask, search.m_nForbiddenTactics);
	TNavNode* goal = nullptr;
	if (search.m_pStartNode) {
		search.SetActorBounds(*m_pActor);
		search.SetDangerCurve(0.3f, 5);
		search.PrepareLocksIf(true);
		if (LevelDistance(m_pActor->origin, search.m_pStartNode->pos) < AT_COVER && search.IsCover(*search.m_pStartNode)) {
			search.m_fFarthest = Distance(search.m_pStartNode->pos, marker->origin); // or he would run to and fro between two
		}
		goal = search.MayFindGoal() ? search.SearchNode() : nullptr;
	}
	if (!goal || !MayWaitAt(goal->pos)) { // the last link may lead far out of the radius
		m_fNextMarkerSearch = g_fAITime + REST;
		goal = nullptr;
	}
	return TakeGoal(goal);
}

// A waiting defender asks in every frame. When no cover can be reached, a search crosses the whole graph. So in each frame only a
// sixteenth of the defenders may search.
bool CTAIBHoldPosition::FindSaferInTurn() {
	static constexpr i32 TURNS = 16;
	return (g_nAIFrame + m_pActor->dwNumber) % TURNS == 0 && FindSaferNearMark();
}

// --- His post

bool CTAIBHoldPosition::MayFightAt(const QVec3& place) const {
	static constexpr f32 BESIDE = 2000; // a little farther there may be cover for him
	const CEntity* marker = m_bDefend ? m_Marker.Get() : nullptr;
	if (!marker) {
		return true;
	}
	const f32 farthest = m_fHoldRadius + BESIDE, height = std::fabs(place.y - marker->origin.y);
	return LevelDistance(marker->origin, place) <= farthest && height <= farthest / 3; // not in the ditch before his post
}

// In peace he keeps to the radius.
bool CTAIBHoldPosition::MayWaitAt(const QVec3& place) const {
	const CEntity* marker = m_Marker.Get();
	return MayFightAt(place) && (!marker || LevelDistance(marker->origin, place) <= m_fHoldRadius);
}

// Somebody has thrown him there, or he has run after him to strike.
bool CTAIBHoldPosition::HasLeftMarker() const {
	return !MayFightAt(m_pActor->origin);
}

// On a boat he has none, because that has driven on since then.
bool CTAIBHoldPosition::HasPost() const {
	const bool isOnBoat = m_pActor->m_pShadow && m_pActor->m_pShadow->m_nGroundEntity.Get();
	return m_bDefend && m_Marker.Get() && !isOnBoat;
}

// Also beside it, as long as somebody else stands there.
bool CTAIBHoldPosition::IsAtPost() const {
	static constexpr f32 THERE = 500, BESIDE = 1200;
	const f32 way = LevelDistance(m_vHoldPoint, m_pActor->origin);
	return m_bDefend && m_Marker.Get() && (way < THERE || (way < BESIDE && m_pActor->AIR_IsPlaceTaken(m_vHoldPoint)));
}

// --- The edge of his wall

// The wall at his back.
static const TNavTactic* FindWall(const TNavNode& node, const QVec3& forward) {
	const TNavTactic* wall = nullptr;
	for (i32 i = 0; (node.flags & NNF_COVER) && i < node.tacticCount; i++) {
		const TNavTactic& tactic = node.tactics[i];
		if ((tactic.flags & NTF_WALL_SAFER) && (!wall || Dot(tactic.dir, forward) < Dot(wall->dir, forward))) {
			wall = &tactic;
		}
	}
	return wall;
}

static i32 FindNeighbour(const TNavNode& node, const QVec3& direction) {
	static constexpr f32 LEAST_COSINE = 0.7f;
	i32 best = -1;
	f32 bestCosine = LEAST_COSINE;
	for (i32 i = 0; i < node.linkCount; i++) {
		const TNavNode& neighbour = g_pGroundNodes->nodes[node.links[i].target];
		if (const f32 cosine = CosineBetween(neighbour.pos - node.pos, direction); cosine > bestCosine) {
			best = neighbour.id;
			bestCosine = cosine;
		}
	}
	return best;
}

// Beside the edge of the wall behind which he stands; -1 without such a place.
i32 CTAIBHoldPosition::FindAttackNode() {
	const TNavNode* here = m_pActor->GetFrameNode();
	QVec3 forward;
	m_pActor->GetForward(forward);
	const TNavTactic* wall = here ? FindWall(*here, forward) : nullptr;
	const u32 sides = wall ? wall->flags & (NTF_LEFT | NTF_RIGHT) : 0;
	if (!sides) {
		return -1;
	}
	const QVec3 side = AngleSideVector(VectorToAngles(wall->dir));
	bool isRight = sides == NTF_LEFT; // the flag names the side of the wall
	if (sides == (NTF_LEFT | NTF_RIGHT)) {
		isRight = m_pActor->HasEnemy() ? Dot(side, m_pActor->AIR_LastEnemyPos() - here->pos) > 0 : Random() > RANDOM_MAX / 2;
	}
	const QVec3 step = side * (isRight ? wall->distance : -wall->distance);
	const TNavNode* node = g_pGroundNodes->FindNode(here->pos + step);
	return node && node != here ? node->id : FindNeighbour(*here, step);
}
