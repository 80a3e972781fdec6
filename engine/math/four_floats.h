// Four numbers at a time. A comparison answers with all bits set where it holds.
#pragma once

#include <xmmintrin.h>

#include "engine/types.h"

using Float4 = f32 __attribute__((vector_size(16)));
using Int4 = i32 __attribute__((vector_size(16)));

// One bit for each of four answers.
inline u32 GetBits(Int4 answers) { return u32(_mm_movemask_ps(reinterpret_cast<Float4>(answers))); }
inline constexpr u32 ALL_FOUR = 15;

inline Float4 Absolute(Float4 v) { return reinterpret_cast<Float4>(reinterpret_cast<Int4>(v) & 0x7FFFFFFF); }
