// What the umpire counts, and the worst moments of each count.
#pragma once

#include "bench/plays.h"

namespace umpire {

enum Count : i32 {
	NOTICING,
	IDLING,
	FAR_BLOWS,
	ON_THE_SPOT,
	INSIDE,
	BAD_SHOTS,
	TURNED_BACKS,
	SHORT_BEHAVIOURS,
	COVER,
	OWN_GRENADES,
	COUNT_TOTAL
};

// The value of a count is its amount for each unit of its base, times the scale.
struct CountRow {
	const char* what;
	const char* unit;
	f64 scale;
	const char* goal;
};

inline constexpr CountRow COUNTS[COUNT_TOTAL] = {
	{"notices an enemy before him", "s, median", 1, "1, never over 3"},
	{"idles in sight of his enemy", "% of the time", 100, "under 5"},
	{"strikes over 2 m, though he has bullets", "a minute", 60, "none"},
	{"walks on the spot", "% of the time", 100, "under 1"},
	{"stands inside somebody else", "% of the time", 100, "under 0.2"},
	{"shoots at a friend or what is before him", "% of the shots", 100, "under 2"},
	{"turns his back on his enemy", "% of the time", 100, "under 2"},
	{"behaviours of less than half a second", "a minute", 60, "under 2"},
	{"finds cover when wounded", "% of the wounds", 100, "over 80"},
	{"harms himself or a friend with a grenade", "% of the throws", 100, "none"},
};

using plays::Moment; // its count is COUNT_TOTAL when nothing is wrong, and he has only begun to do something else
using plays::Tally;

// The result of one or several plays.
struct Report {
	Tally tallies[COUNT_TOTAL];
	Tally strikes;             // blows of soldiers who still have bullets
	std::vector<f32> noticing; // seconds, each time
	std::vector<Moment> moments;

	template <class Stream>
	void Archive(Stream& stream) {
		stream(tallies);
		stream(strikes);
		stream(noticing);
		stream(moments);
	}
	void Add(const Report& other) {
		for (i32 i = 0; i < COUNT_TOTAL; i++) {
			tallies[i] += other.tallies[i];
		}
		strikes += other.strikes;
		noticing.insert(noticing.end(), other.noticing.begin(), other.noticing.end());
	}
};

} // namespace umpire
