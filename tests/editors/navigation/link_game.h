// Nodes over a floor, and the links that they get.
#pragma once

#include "tests/editors/navigation/node_game.h"

struct LinkGame : NodeGame {
	using NodeGame::NodeGame;

	// Nodes above the floor as designers put them.
	explicit LinkGame(std::initializer_list<QVec3> places, const std::string& solids = "") : NodeGame(solids) { AddNodes(places); }
	TEditLink* Find(i32 from, i32 to) { return Node(from).FindLink(Node(to)); }
	i32 CountLinks() {
		i32 count = 0;
		for (i32 id : Editor().nodes) {
			count += Editor().nodes[id].linkCount;
		}
		return count;
	}
	// With the first node as the current one and all others selected.
	void LinkFromFirst(const std::string& words) {
		Editor().currentNode = 0;
		for (i32 id : Editor().nodes) {
			Node(id).isSelected = id != 0;
		}
		Run("setnodelink " + words);
	}
};
