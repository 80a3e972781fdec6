// Four floats at a time, for the inner loops of the steppers. Vectors that are written this way should be read this way:
// a processor waits when it reads four floats at once that were just written one by one.
#pragma once

#include <cstring>

#include "game/physics/library/common.h"

namespace physics {

using dFloat4 = dReal __attribute__((vector_size(16)));
using dInt4 = i32 __attribute__((vector_size(16)));

inline dFloat4 dLoad4(const dReal* v) {
	dFloat4 result;
	std::memcpy(&result, v, sizeof result);
	return result;
}

// A vector with 0 in place of its fourth float.
inline dFloat4 dFirst3(dFloat4 v) {
	return reinterpret_cast<dFloat4>(reinterpret_cast<dInt4>(v) & dInt4{-1, -1, -1, 0});
}
inline dFloat4 dLoad3(const dReal* v) {
	return dFirst3(dLoad4(v));
}

inline void dStore4(dReal* to, dFloat4 v) {
	std::memcpy(to, &v, sizeof v);
}

// One bit for each of the four results of a comparison.
inline u32 dGetBits(dInt4 answers) {
#ifdef __SSE__
	return u32(__builtin_ia32_movmskps(reinterpret_cast<dFloat4>(answers))); // a single instruction, where there is one
#else
	const dInt4 bits = answers & dInt4{1, 2, 4, 8};
	return u32(bits[0] | bits[1] | bits[2] | bits[3]);
#endif
}

inline dReal dSum(dFloat4 v) {
	return (v[0] + v[1]) + (v[2] + v[3]);
}

// The sums of four vectors at once, for half the work.
inline dFloat4 dSumEach(dFloat4 a, dFloat4 b, dFloat4 c, dFloat4 d) {
	const dFloat4 ab = __builtin_shufflevector(a, b, 0, 4, 1, 5) + __builtin_shufflevector(a, b, 2, 6, 3, 7);
	const dFloat4 cd = __builtin_shufflevector(c, d, 0, 4, 1, 5) + __builtin_shufflevector(c, d, 2, 6, 3, 7);
	return __builtin_shufflevector(ab, cd, 0, 1, 4, 5) + __builtin_shufflevector(ab, cd, 2, 3, 6, 7);
}

inline dFloat4 dCross(dFloat4 a, dFloat4 b) {
	const dFloat4 turned = a * __builtin_shufflevector(b, b, 1, 2, 0, 3) - __builtin_shufflevector(a, a, 1, 2, 0, 3) * b;
	return __builtin_shufflevector(turned, turned, 1, 2, 0, 3);
}

} // namespace physics
