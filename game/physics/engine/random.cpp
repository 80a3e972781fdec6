#include "game/physics/engine/random.h"

namespace physics {

static u32 g_seed = 0;

u32 dRand() {
	g_seed = g_seed * 1664525u + 1013904223u;
	return g_seed;
}

i32 dRandInt(i32 n) {
	// The high bits are the good ones.
	return static_cast<i32>((static_cast<std::uint64_t>(dRand()) * static_cast<u32>(n)) >> 32);
}

u32 dRandGetSeed() {
	return g_seed;
}

void dRandSetSeed(u32 seed) {
	g_seed = seed;
}

} // namespace physics
