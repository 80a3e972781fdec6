// The first look at a node's links, for searches and floods. Most links lead to a node to which a better way is known, and
// which do is hard to foretell. So four links are looked at together, without a branch for each.
#pragma once

#include <algorithm>
#include <bit>

#include "engine/math/four_floats.h"
#include "game/ai/navigation/graph/node_records.h"

inline Float4 ReadLengths(const TNavLink* links) {
	return Float4{links[0].length, links[1].length, links[2].length, links[3].length};
}

// The ways known to where the links lead.
inline Float4 ReadWays(const TNavLink* links, const f32* ways) {
	return Float4{ways[links[0].target], ways[links[1].target], ways[links[2].target], ways[links[3].target]};
}

// How many links are chosen at once.
inline constexpr i32 LINK_BLOCK = 64;

// A bit for each of the next links that isn't refused. The test gets the first of four links, and returns a bit for each.
// This must be inlined, because a call would cost as much as it saves.
template <class Test>
[[gnu::always_inline]] inline u64 ChooseLinks(const TNavNode& node, i32 begin, const Test& refuse) {
	const i32 count = std::min(node.linkCount - begin, LINK_BLOCK);
	u64 refused = 0;
	for (i32 i = 0; i < count; i += 4) {
		refused |= u64(refuse(node.links + begin + i)) << i;
	}
	return count ? ~refused & (~u64(0) >> (LINK_BLOCK - count)) : 0;
}
