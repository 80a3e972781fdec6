// Calculates with four numbers at a time. A comparison sets all bits of a number where it is true.
#pragma once

#include "engine/types.h"

using Float4 = f32 __attribute__((vector_size(16)));
using Int4 = i32 __attribute__((vector_size(16)));

// One bit for each of the four results.
inline u32 GetBits(Int4 answers) {
#ifdef __SSE__
	return u32(__builtin_ia32_movmskps(reinterpret_cast<Float4>(answers))); // a single instruction, where there is one
#else
	const Int4 bits = answers & Int4{1, 2, 4, 8};
	return u32(bits[0] | bits[1] | bits[2] | bits[3]);
#endif
}
inline constexpr u32 ALL_FOUR = 15;

inline Float4 Lesser(Float4 a, Float4 b) {
	return a < b ? a : b;
}
inline Float4 Greater(Float4 a, Float4 b) {
	return a > b ? a : b;
}

inline Float4 Absolute(Float4 v) {
	return reinterpret_cast<Float4>(reinterpret_cast<Int4>(v) & 0x7FFFFFFF);
}
