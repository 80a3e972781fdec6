// The skip bits of a surface, in its low byte: what a face of the level or an entity lets pass.
#pragma once

#include "engine/types.h"

// A trace ignores everything that has a bit in common with its mask.
enum SkipBits : i32 {
	LETS_SIGHT_PASS = 0x1,
	LETS_SHOTS_PASS = 0x2,
	LETS_WALKERS_PASS = 0x4,
	LETS_PHYSICS_PASS = 0x8,
	LETS_SOME_SHOTS_PASS = 0x10, // at random
	LETS_STORMS_PASS = 0x20,
	LETS_ACTORS_PASS = 0x40
};
