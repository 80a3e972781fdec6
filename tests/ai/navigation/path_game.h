// A level with ways to find, and a pool for the paths.
#pragma once

#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "tests/ai/navigation/nav_game.h"

using Ids = std::vector<i32>;

struct PathGame : NavGame {
	explicit PathGame(const std::string& solids = "") : NavGame(solids) { InitPathCache(8); }
	~PathGame() { FreePathCache(); }

	// From 0 over 1 to 2 it is 2000, and round it over 3 it is 3606. Everything is wide and high.
	void DrawDetour() {
		Draw({{0, 0, 0}, {1000, 0, 0}, {2000, 0, 0}, {1000, 0, 1500}}, {{0, 1}, {0, 3}, {1, 0}, {1, 2}, {2, 1}, {2, 3}, {3, 0}, {3, 2}});
		MakeRoom();
		ground.IndexNodes(false);
	}
	// A line at the server's console.
	void Type(const char* line) { gm->pCmd->ExecuteText(line, EXEC_NOW); }
	static void MakeRoom() {
		CNodeStorage& ground = *g_pGroundNodes;
		for (i32 i = 0; i < ground.nodeCount; i++) {
			ground.nodes[i].radius = ground.nodes[i].height = 5000;
		}
		for (i32 i = 0; i < ground.linkCount; i++) {
			ground.links[i].passableWidth = ground.links[i].passableHeight = 5000;
		}
	}
	// The nodes of the way that the criterion finds; none when there is no way.
	template <class TCriterion>
	Ids Find(TNodeSearch<TCriterion>& search, i32 start, i32 goal) {
		search.m_pGoalNode = &ground.nodes[goal];
		return Find(search, start);
	}
	template <class TCriterion>
	Ids Find(TNodeSearch<TCriterion>& search, i32 start) {
		search.m_pStartNode = &ground.nodes[start];
		Ids ids;
		if (CNodePath* path = search.Search(nullptr)) {
			for (i32 i = 0; i < path->m_nCount; i++) {
				ids.push_back(path->m_ppNodes[i]->id);
			}
			ReleasePath(path);
		}
		return ids;
	}
};
