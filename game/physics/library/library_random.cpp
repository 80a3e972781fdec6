#include "game/physics/library/library_random.h"

namespace physics {

static u32 g_seed = 0;

static u32 Next(u32 seed) {
	return seed * 1664525u + 1013904223u;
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

void dRandOrder(i32* order, i32 count) {
	// Kept out of memory, as it changes for each number.
	u32 seed = g_seed;
	for (i32 i = 0; i < count; i++) {
		seed = Next(seed);
		const i32 place = Below(i + 1, seed);
		order[i] = order[place];
		order[place] = i;
	}
	g_seed = seed;
}

u32 dRandGetSeed() {
	return g_seed;
}

void dRandSetSeed(u32 seed) {
	g_seed = seed;
}

} // namespace physics
