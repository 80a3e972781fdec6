// The only random numbers of the game. Formulas rely on their ranges.
#pragma once

#include "engine/types.h"

inline constexpr i32 RANDOM_MAX = 32767;

void SeedRandom(u32 seed);
i32 Random();                           // 0 to 32767, both included
i32 RandomBelow(i32 limit);             // from 0 to below the limit; 0 for limits below 2
i32 RandomBetween(i32 first, i32 end);  // from first to below end; first when there is nothing between them
i32 RandomPercent();                    // 0 to 100, both included, but 100 is very rare
f64 RandomFloat(f64 min, f64 max);      // min to max, both included
f32 RandomShare();                      // 0 to 1, both included
f32 RandomAround(f32 value, f32 share); // the value plus or minus up to that share of itself
f32 RandomPart();                       // from 0 to below 1
f32 RandomSpan();                       // from -1 to below 1
bool TossCoin();
void RandomUnitVector(QVec3* out); // a random direction of length 1, on rare occasions the zero vector
