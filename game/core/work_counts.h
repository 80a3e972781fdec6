// How often the game has done what costs most, since its library was loaded. Measures read it; nothing in the game goes by it.
#pragma once

#include "engine/types.h"

struct TWorkCounts {
	u64 sweeps = 0;        // through the level and its entities
	u64 searches = 0;      // for ways
	u64 floods = 0;        // of the graph around a node
	u64 decisions = 0;     // of squads
	u64 refusedEvents = 0; // because all records were in use
	i32 mostEvents = 0;    // in use at a time
};

inline TWorkCounts g_WorkCounts;
