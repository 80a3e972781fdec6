// The kinds of nodes within 40 m of a node, measured along the way. This depends only on the graph, so it is stored for
// each node that was asked for.
#pragma once

#include "game/ai/squads/squad_records.h"

struct TNodeSurroundings {
	struct Band {
		u16 camps = 0;
		u16 flees = 0;
		u16 doors = 0;
		u16 ducks = 0;
	};
	// A node with cover, and the nearest band that holds it.
	struct Cover {
		u16 node : 14;
		u16 band : 2;
	};

	Band bands[TNodeStats::BANDS]; // each holds the nearer ones, too
	const Cover* covers = nullptr;
	i32 coverCount = 0;
};

// Holds until the next call. No search may be running.
const TNodeSurroundings& GetNodeSurroundings(TNavNode& node);
// Another graph comes, or links have changed.
void ForgetNodeSurroundings();
