// Axis-aligned boxes as the library keeps them: eight floats, the minimum corner (x, y, z and one that no
// test reads) and then the maximum corner.
#pragma once

#include "game/physics/library/float4.h"

namespace physics {

// The box that holds nothing: widening it by any box gives that box.
inline void AabbSetEmpty(dReal* box) {
	for (int i = 0; i < 4; i++) {
		box[i] = dInfinite;
		box[4 + i] = -dInfinite;
	}
}

inline void AabbWiden(dReal* box, const dReal* by) {
	const dFloat4 min = dLoad4(box), otherMin = dLoad4(by), max = dLoad4(box + 4), otherMax = dLoad4(by + 4);
	dStore4(box, otherMin < min ? otherMin : min);
	dStore4(box + 4, otherMax > max ? otherMax : max);
}

inline void dAABBGetCenter(const dReal* box, dReal* centre) {
	for (int i = 0; i < 4; i++)
		centre[i] = 0.5f * (box[i] + box[4 + i]);
}

// Boxes that only touch do overlap.
inline bool AabbOverlap(const dReal* a, const dReal* b) {
	const auto overlaps = (dLoad4(a) <= dLoad4(b + 4)) & (dLoad4(a + 4) >= dLoad4(b));
	return overlaps[0] & overlaps[1] & overlaps[2];
}

} // namespace physics
