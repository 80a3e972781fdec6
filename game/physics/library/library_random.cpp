#include "game/physics/library/library_random.h"

namespace physics {

static u32 g_seed = 0;

static constexpr u32 FACTOR = 1664525u, ADDED = 1013904223u;

static u32 Next(u32 seed) {
	return seed * FACTOR + ADDED;
}

// The high bits are the good ones.
static i32 Below(i32 n, u32 random) {
	return static_cast<i32>((static_cast<std::uint64_t>(random) * static_cast<u32>(n)) >> 32);
}

u32 dRand() {
	return g_seed = Next(g_seed);
}

i32 dRandInt(i32 n) {
	return Below(n, dRand());
}

void dRandOrder(u32& seed, i32* order, i32 first, i32 count) {
	// Kept out of memory, as it changes for each number.
	u32 now = seed;
	for (i32 i = 0; i < count; i++) {
		now = Next(now);
		const i32 place = Below(i + 1, now);
		order[i] = order[place];
		order[place] = first + i;
	}
	seed = now;
}

void dRandSkip(u32 count) {
	// Two equal steps make one of the double length.
	for (u32 factor = FACTOR, added = ADDED; count > 0; count /= 2) {
		if (count % 2 == 1)
			g_seed = g_seed * factor + added;
		added *= factor + 1;
		factor *= factor;
	}
}

u32 dRandGetSeed() {
	return g_seed;
}

void dRandSetSeed(u32 seed) {
	g_seed = seed;
}

} // namespace physics
