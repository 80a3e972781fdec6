// Axis-aligned boxes as the library keeps them: eight floats, the minimum corner (x, y, z and one that no
// test reads) and then the maximum corner.
#pragma once

#include "game/physics/library/common.h"

#include <algorithm>

namespace physics {

// The box that holds nothing: widening it by any box gives that box.
inline void AabbSetEmpty(dReal* box) {
	for (int i = 0; i < 4; i++) {
		box[i] = dInfinite;
		box[4 + i] = -dInfinite;
	}
}

inline void AabbWiden(dReal* box, const dReal* by) {
	for (int i = 0; i < 4; i++) {
		box[i] = std::min(box[i], by[i]);
		box[4 + i] = std::max(box[4 + i], by[4 + i]);
	}
}

inline void dAABBGetCenter(const dReal* box, dReal* centre) {
	for (int i = 0; i < 4; i++)
		centre[i] = 0.5f * (box[i] + box[4 + i]);
}

// Boxes that only touch do overlap.
inline bool AabbOverlap(const dReal* a, const dReal* b) {
	return a[0] <= b[4] && a[4] >= b[0] && a[1] <= b[5] && a[5] >= b[1] && a[2] <= b[6] && a[6] >= b[2];
}

} // namespace physics
