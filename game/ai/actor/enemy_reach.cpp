// How far an actor can come to an enemy: some links no actor can use, others are too small for him.
#include <algorithm>

#include "game/ai/actor/actor.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/squad_records.h"
#include "game/core/ai_cvars.h"

static constexpr f32 NEAR_NODE = 3000;

static void SetPercentages(TEnemyReachment& way, bool isNear) {
	const f32 most = isNear ? 100 : 99;
	const auto percentOf = [&](f32 length) { return way.m_flFullLength > 0 ? std::min(100 * length / way.m_flFullLength, most) : most; };
	way.m_flPercent = percentOf(way.m_flLength);
	way.m_flBoundPercent = percentOf(way.m_flBoundLength);
}

// Walks back from the enemy. The counters start again at each obstacle, so in the end they describe the way between the
// actor and the first obstacle in front of him.
static void WalkBack(CActor& actor, const TNavNode& enemyNode, TEnemyReachment& way) {
	static constexpr f32 HALF_DIAGONAL = 0.7071f;
	const BBox& body = actor.AIR_CanDuck() ? actor.m_DuckedBox : *actor.GetLocalBox();
	const f32 height = body.max.y - body.min.y, width = std::max(body.max.x - body.min.x, body.max.z - body.min.z);
	const u32 broken = NLF_FAKE | NLF_LOCKED | (actor.m_dwActorSettings & AIAP_ALLOWJUMP ? 0 : NLF_JUMP);
	const CNodeStorage& ground = *g_pGroundNodes;
	i32 node = enemyNode.id;
	for (i32 parent; (parent = ground.searchStates[node].parent) != NO_NODE; node = parent) {
		const TNavLink& link = ground.nodes[parent].links[ground.searchStates[node].linkIndex];
		way.m_shCount++;
		way.m_shBoundCount++;
		way.m_shFullCount++;
		way.m_flLength += link.length;
		way.m_flBoundLength += link.length;
		way.m_flFullLength += link.length;
		const TNavNode& target = ground.nodes[node];
		const bool isBroken = link.flags & broken;
		const bool isSmall = target.height < height || target.radius < width * HALF_DIAGONAL ||
		                     (!(link.flags & NLF_COOL) && (link.passableHeight < height || link.passableWidth < width));
		if (isBroken) {
			way.m_shBreak = i16(parent);
			way.m_shCount = 0;
			way.m_flLength = 0;
		}
		if (isBroken || isSmall) {
			way.m_shBoundBreak = i16(parent);
			way.m_shBoundCount = 0;
			way.m_flBoundLength = 0;
		}
	}
}

// Keeps the last way for developers, who can see it.
static void KeepForDrawing(const TNavNode& enemyNode) {
	ReleaseDebugPath();
	g_pDebugPath = AllocPath();
	if (g_pDebugPath) {
		g_pDebugPath->Build(enemyNode.id, nullptr);
	}
}

bool CActor::AIR_CanReach(TEnemyReachment& out, const CTAIEnemy& enemy) {
	enum : u16 { AT_ITS_NODE = 0x1, AT_ACTORS_NODE = 0x2 };
	out = {};
	TNavNode* start = GetFrameNode();
	if (!enemy.m_pNode || !start) {
		return false;
	}
	const bool isNear = enemy.m_pNode->IsInRadius(enemy.m_vPos, NEAR_NODE);
	out.wFlags = isNear ? AT_ITS_NODE : 0;
	if (enemy.m_pNode != start) {
		TNodeSearch<TActorMovement> search;
		search.m_pActor = this;
		search.m_pStartNode = start;
		search.m_pGoalNode = const_cast<TNavNode*>(enemy.m_pNode);
		search.SetActorBounds(*this);
		search.m_wForbiddenLinks &= u16(~(NLF_FAKE | NLF_LOCKED | NLF_JUMP));
		if (!search.SearchNode()) {
			return false;
		}
		if (ai_testenemyreachment) {
			KeepForDrawing(*enemy.m_pNode);
		}
	}
	out.m_shCount = out.m_shBoundCount = out.m_shFullCount = 0;
	out.m_flLength = out.m_flBoundLength = out.m_flFullLength = 0;
	if (enemy.m_pNode != start) {
		WalkBack(*this, *enemy.m_pNode, out);
	}
	SetPercentages(out, isNear);
	out.wFlags |= out.m_shBreak == start->id ? AT_ACTORS_NODE : 0;
	return true;
}
