// The library's own random numbers: a plain linear congruential generator, the same on every machine, so that a
// simulation repeats from its seed.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

// The next number, 0 to 2^32 - 1.
u32 dRand();
// 0 to n - 1.
i32 dRandInt(i32 n);
// That many numbers from the first on, in random order. Only changes the given seed.
void dRandOrder(u32& seed, i32* order, i32 first, i32 count);
// Passes over that many random numbers.
void dRandSkip(u32 count);

u32 dRandGetSeed();
void dRandSetSeed(u32 seed);

} // namespace physics
