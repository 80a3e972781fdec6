// The objectives of a mission. The console variable game_objectives lists their names, and game_objectives_acmpl has a bit
// for each one that has been reached.
#pragma once

#include <string_view>

#include "engine/types.h"

struct TObjectives {
	static constexpr i32 CAPACITY = 32;

	std::string_view names[CAPACITY]; // parts of the console variable's text
	i32 count = 0;
	u32 done = 0;

	// Reads the present objectives.
	TObjectives();
	i32 Find(std::string_view name) const; // -1 when there is none
	bool IsDone(i32 objective) const { return done >> objective & 1; }
	bool AreAllDone() const;
};
