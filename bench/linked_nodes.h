// Makes a navigation graph of nodes and of the pairs that are linked.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <utility>
#include <vector>

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"

// The links of a node are adjacent. The caller has to index the cells.
inline void FillGraph(CNodeStorage& storage, const std::vector<QVec3>& places, const std::vector<std::pair<i32, i32>>& links) {
	storage.Clear();
	if (!storage.AllocateNodes(i32(places.size())) || !storage.AllocateLinks(i32(links.size()))) {
		std::fprintf(stderr, "no memory for the graph\n");
		std::exit(1);
	}
	for (i32 i = 0; i < storage.nodeCount; i++) {
		storage.nodes[i].id = i16(i);
		storage.nodes[i].pos = places[size_t(i)];
	}
	for (i32 i = 0; i < storage.linkCount; i++) {
		const auto& [start, end] = links[size_t(i)];
		TNavNode& from = storage.nodes[start];
		TNavLink& link = storage.links[i];
		from.links = from.linkCount++ ? from.links : &link;
		link.target = i16(end);
		link.passableWidth = 900;
		link.passableHeight = 1800;
		link.length = Distance(from.pos, storage.nodes[end].pos);
	}
	storage.loaded = true;
}
