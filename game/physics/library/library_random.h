// The library's own random numbers: a plain linear congruential generator, the same on every machine, so that a
// simulation repeats from its seed.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

// The next number, 0 to 2^32 - 1.
u32 dRand();
// 0 to n - 1.
i32 dRandInt(i32 n);
// The numbers 0 to count - 1 in random order.
void dRandOrder(i32* order, i32 count);

u32 dRandGetSeed();
void dRandSetSeed(u32 seed);

} // namespace physics
