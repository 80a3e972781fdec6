// The game's only random numbers; formulas rely on their range.
#pragma once

#include "engine/types.h"

inline constexpr i32 RANDOM_MAX = 32767;

void SeedRandom(u32 seed);
i32 Random();                           // 0 to 32767, both included
i32 RandomBelow(i32 limit);             // 0 up to the limit, which never comes; 0 for limits below 2
i32 RandomBetween(i32 first, i32 end);  // the first when nothing lies between; the end never comes
i32 RandomPercent();                    // 0 to 100, both included; 100 hardly ever comes
f64 RandomFloat(f64 min, f64 max);      // both ends can come
f32 RandomShare();                      // 0 to 1, both included
f32 RandomAround(f32 value, f32 share); // the value plus or minus up to that share of it
f32 RandomPart();                       // 0 up to 1, which never comes
f32 RandomSpan();                       // -1 up to 1, which never comes
bool TossCoin();
void RandomUnitVector(QVec3* out); // any direction at length 1, rarely the zero vector
