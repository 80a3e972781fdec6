// Functions that ask the navigation graph where creatures can go. Nodes are named by their numbers.
#include <algorithm>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/core/bits.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/scripting/lua/bindings/designation.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

static i32 GetNode(i32 index) {
	const CEntity* entity = g_pEM->GetEntityAt(index);
	const TNavNode* node = entity && g_pGroundNodes ? g_pGroundNodes->FindNode(entity->origin) : nullptr;
	return node ? node->id : NO_NODE;
}

// The node that the search finds.
template <class Criterion>
static i32 SearchNode(TNodeSearch<Criterion>& search, CActor& actor) {
	search.m_pActor = &actor;
	search.m_wOptions |= NSO_GOAL_ONLY;
	search.SetActorBounds(actor);
	search.PrepareLocksIf(true);
	search.Search(nullptr);
	return search.m_fResultLength >= 0 ? search.m_pStartNode->id : NO_NODE;
}

// --- Cover

// The search begins at the danger and goes towards the actor. The cover must be nearer to the danger than the actor is, by
// at least the allowance.
static i32 FindSaferNode(i32 index, i32 enemyIndex, std::optional<f64> allowance) {
	static constexpr f32 LEAST_RADIUS = 1000;
	CActor* actor = GetActor(index);
	if (!actor || !g_pGroundNodes) {
		return NO_NODE;
	}
	const CEntity* enemy = g_pEM->GetEntityAt(enemyIndex);
	if (!enemy) {
		enemy = actor->AIR_GetEnemyPtr();
	}
	TNodeSearch<TSaferMovement> search;
	search.m_vTarget = actor->origin;
	search.m_pStartNode = g_pGroundNodes->FindNode(enemy ? enemy->origin : actor->AIR_LastEnemyPos());
	search.m_nTacticMask = (actor->m_dwAnimAvailability & AIAA_HASWALLSTAY ? NTF_WALL_SAFER : 0u) |
	                       (actor->AIR_CanDuck() ? NTF_DUCK_SAFER | NTF_LOW_SAFER : 0u);
	if (!search.m_pStartNode || !search.m_nTacticMask) {
		return NO_NODE;
	}
	search.SetDangerCurve(0.3f, 5);
	if (enemy) {
		search.m_fMaxTravel = std::max(f32(Distance(enemy->origin, actor->origin) - allowance.value_or(-1)), LEAST_RADIUS);
	}
	return SearchNode(search, *actor);
}

// Marks cover that FindSaferNode must not use.
static void MarkNode(i32 node, bool isMarked) {
	if (g_pGroundNodes && node >= 0 && node < g_pGroundNodes->nodeCount) {
		u32& flags = g_pGroundNodes->states[node].flags;
		SetBits(flags, NSF_NO_GOAL, isMarked);
	}
}

// --- Other places

// A node to sidestep to, at about the same distance from the enemy.
static i32 FindStrafeNode(i32 index, std::optional<f32> length) {
	static constexpr f32 MOST_NEARER = 3000;
	CActor* actor = GetActor(index);
	if (!actor || !g_pGroundNodes) {
		return NO_NODE;
	}
	TNodeSearch<TStrafeMovement> search;
	search.m_pStartNode = actor->GetFrameNode();
	search.m_vTarget = actor->AIR_LastEnemyPos();
	search.m_fWantedDist = Distance(actor->origin, search.m_vTarget);
	search.m_fUnderRange = std::min(search.m_fWantedDist / 2, MOST_NEARER);
	search.m_fStrafeRadius = length.value_or(1000);
	search.m_nForbiddenNodes = NNF_NOSTOP | NNF_DOOR | NNF_COVER;
	search.m_wForbiddenLinks |= NLF_DOOR | NLF_CLIMB;
	return SearchNode(search, *actor);
}

// Whether the actor would have the place to himself.
static bool IsFree(CActor& actor, const QVec3& position) {
	static constexpr f32 RAISED = 50;
	const QVec3 place = position + QVec3{0, RAISED, 0};
	TraceResult result{};
	TraceRequest request{&result, &place, &place, actor.GetLocalBox(), LETS_PHYSICS_PASS, TRK_LOW_CREATURES};
	request.filter.ignored = &actor;
	SweepTraceOverlap(request);
	return !IsTraceHit(result) && result.entity == NO_ENTITY;
}

static bool CheckPathToPosition(i32 index, QVec3 position) {
	CActor* actor = GetActor(index);
	if (!actor || !g_pGroundNodes || !IsFree(*actor, position)) {
		return false;
	}
	TNodeSearch<TPositionMovement> search;
	search.m_wOptions = 0; // includes locked nodes
	search.m_pStartNode = actor->GetFrameNode();
	search.m_pGoalNode = g_pGroundNodes->FindNode(position);
	return SearchNode(search, *actor) != NO_NODE;
}

void RegisterNodeFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"GetNode", Bind<GetNode>},
		{"FindSaferNode", Bind<FindSaferNode>},
		{"SPT_MarkNodeUseAsGoal", Bind<[](i32 node) { MarkNode(node, true); }>},
		{"SPT_UnMarkNodeUseAsGoal", Bind<[](i32 node) { MarkNode(node, false); }>},
		{"SPT_FindStrafeNode", Bind<FindStrafeNode>},
		{"SPT_CheckPathToPosition", Bind<CheckPathToPosition>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
