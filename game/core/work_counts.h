// Counts the game's most expensive operations since its library was loaded. Only benchmarks and tests read them.
#pragma once

#include "engine/types.h"

struct TWorkCounts {
	u64 sweeps = 0;        // traces through the level and its entities
	u64 searches = 0;      // path searches
	u64 floods = 0;        // searches of the graph around a node
	u64 decisions = 0;     // decisions of squads
	u64 refusedEvents = 0; // events that weren't sent because all records were in use
	i32 mostEvents = 0;    // most events in use at the same time
};

inline TWorkCounts g_WorkCounts;
