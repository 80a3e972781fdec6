// The ways of the large level as a navigation graph.
#pragma once

#include <cstdio>

#include "bench/large_level.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"

namespace large_level {

inline void DrawWays(CNodeStorage& ground, i32 side) {
	const Ways graph = MakeWays(side);
	ground.Clear();
	if (!ground.AllocateNodes(i32(graph.places.size())) || !ground.AllocateLinks(i32(graph.ways.size()))) {
		std::puts("no memory for the ways");
		return;
	}
	for (i32 i = 0; i < ground.nodeCount; i++) {
		TNavNode& node = ground.nodes[i];
		node.id = i16(i);
		node.pos = graph.places[size_t(i)];
		node.flags = 0;
		node.radius = 600;
		node.height = 2400;
	}
	for (i32 i = 0; i < ground.linkCount; i++) {
		const Way& way = graph.ways[size_t(i)];
		TNavNode &from = ground.nodes[way.from], &to = ground.nodes[way.to];
		TNavLink& link = ground.links[i];
		from.links = from.linkCount++ ? from.links : &link;
		link.target = i16(way.to);
		link.flags = u16(NLF_AUTO | (way.throughDoor ? NLF_DOOR : 0));
		link.length = Distance(from.pos, to.pos);
		link.passableWidth = 1200;
		link.passableHeight = 2400;
		if (way.throughDoor) {
			from.flags |= NNF_DOOR;
		}
	}
	ground.loaded = true;
	ground.IndexNodes(false);
}

} // namespace large_level
