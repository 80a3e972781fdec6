// What the program counts while people walk.
#pragma once

#include "bench/plays.h"

namespace journeys {

enum Count : i32 { FALLS, ON_THE_SPOT, TO_AND_FRO, INSIDE, LATE, LOST, HOLDS_UP, HOPS, PLAYER_STUCK, COUNT_TOTAL };

struct CountRow {
	const char* what;
	const char* unit; // of a moment's size
	f32 patience;     // seconds after which a player notices it
};

inline constexpr CountRow COUNTS[COUNT_TOTAL] = {
	{"falls off an edge", "m", 0},
	{"stands on the spot", "s", 3},
	{"goes to and fro", "s", 0},
	{"stands inside somebody else", "s", 1},
	{"comes late, or stays far behind", "s", 10},
	{"ends his order elsewhere", "m", 0},
	{"holds the player up", "s", 1},
	{"(hops down after the player)", "m", 0},
	{"(the player is stuck by himself)", "m to go", 0}, // the fault of this program, or of the place
};

struct Report {
	i32 plays = 0;
	f32 seconds = 0;  // of play
	i32 arrivals = 0; // at the end of an order, or of the player's way
	std::vector<plays::Moment> moments;

	template <class Stream>
	void Archive(Stream& stream) {
		stream(plays);
		stream(seconds);
		stream(arrivals);
		stream(moments);
	}
};

} // namespace journeys
