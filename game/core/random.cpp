#include "game/core/random.h"

#include "engine/math/vector.h"

static u32 state = 1;

void SeedRandom(u32 seed) {
	state = seed;
}

i32 Random() {
	state = state * 214013 + 2531011;
	return i32(state >> 16 & RANDOM_MAX);
}

i32 RandomBelow(i32 limit) {
	return limit > 1 ? Random() % limit : 0;
}

i32 RandomBetween(i32 first, i32 end) {
	const i64 span = i64(end) - first;
	return span > 1 ? i32(first + Random() % span) : first;
}

i32 RandomPercent() {
	return Random() * 100 / RANDOM_MAX;
}

f64 RandomFloat(f64 min, f64 max) {
	return min + (max - min) * Random() / RANDOM_MAX;
}

f32 RandomShare() {
	return f32(Random()) / RANDOM_MAX;
}

f32 RandomAround(f32 value, f32 share) {
	return f32(RandomFloat(value - value * share, value + value * share));
}

f32 RandomPart() {
	return f32(Random() & 4095) / 4096;
}

f32 RandomSpan() {
	return f32(2047 - (Random() & 4095)) / 2048;
}

bool TossCoin() {
	return Random() > RANDOM_MAX / 2;
}

void RandomUnitVector(QVec3* out) {
	f32 components[3];
	for (f32& component : components) {
		component = RandomSpan();
	}
	*out = Normalized({components[0], components[1], components[2]});
}
