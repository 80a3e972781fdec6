// Path searches through the navigation graph.
#include <chrono>

#include "engine/game_import.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/console/command_tools.h"

void Cmd_setunpassablecost(CVarsContainer& words) {
	if (HasWords(words, 1, "Usage: setunpassablecost <cost>")) {
		SetUnpassableCost(words.GetFloat(1));
	}
}

void Cmd_findstatistic(CVarsContainer& words) {
	PrintFindStatistic();
}

// The mean time of a search, in seconds.
static f64 TimeSearch(i32 start, i32 goal, CNodePath* (TNodeSearch<TNodeMovement>::*run)(CTAIMaster*)) {
	static constexpr i32 RUNS = 500;
	std::chrono::duration<f64> total{};
	for (i32 i = 0; i < RUNS; i++) {
		TNodeSearch<TNodeMovement> search;
		search.m_wOptions |= NSO_GOAL_ONLY;
		search.m_pStartNode = &search.m_pStorage->nodes[start];
		search.m_pGoalNode = &search.m_pStorage->nodes[goal];
		const auto begin = std::chrono::steady_clock::now();
		(search.*run)(nullptr);
		total += std::chrono::steady_clock::now() - begin;
	}
	return total.count() / RUNS;
}

// Measures the search between two nodes, with a sorted open list and with the usual heap.
void Cmd_findpath(CVarsContainer& words) {
	if (!g_pGroundNodes) {
		gm->Printf("Node system not loaded!");
		return;
	}
	if (!HasWords(words, 2, "Too small arguments")) {
		return;
	}
	const i32 start = words.GetInt(1), goal = words.GetInt(2);
	if (start < 0 || start >= g_pGroundNodes->nodeCount || goal < 0 || goal >= g_pGroundNodes->nodeCount) {
		gm->Printf("Bad node index");
		return;
	}
	ReleaseDebugPath();
	const f64 sorted = TimeSearch(start, goal, &TNodeSearch<TNodeMovement>::SearchSorted);
	const f64 usual = TimeSearch(start, goal, &TNodeSearch<TNodeMovement>::Search);
	gm->Printf("fast %f; norm %f", sorted, usual);
}
