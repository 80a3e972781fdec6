// The boxes of many geoms, packed so that four can be compared at a time.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "game/physics/library/collision/geom.h"
#include "game/physics/library/float4.h"
#include "game/physics/library/memory.h"

namespace physics {

class PackedBoxes {
public:
	// Takes up to "most" geoms: the first one, and then always next(geom).
	template <class Next>
	PackedBoxes(dxGeom* first, i32 most, Next next) : count(most) {
		const i32 fours = (count + 3) / 4;
		geoms = dTempAllocArray<dxGeom*>(static_cast<size_t>(count));
		for (dFloat4*& side : sides)
			side = dTempAllocArray<dFloat4>(static_cast<size_t>(fours));
		slices = dTempAllocArray<std::uint64_t>(static_cast<size_t>(fours));
		std::fill_n(slices, fours, std::uint64_t(0));
		dxGeom* geom = first;
		for (i32 i = 0; i < fours * 4; i++)
			for (i32 axis = 0; axis < 3; axis++) {
				sides[axis][i / 4][i % 4] = i < count ? geom->aabb[axis] : dInfinite;
				sides[3 + axis][i / 4][i % 4] = i < count ? geom->aabb[4 + axis] : -dInfinite;
				if (axis == 2 && i < count) {
					geoms[i] = geom;
					slices[i / 4] |= FindSlices(geom->aabb);
					geom = next(geom);
				}
			}
	}

	i32 Count() const { return count; }
	dxGeom* Get(i32 i) const { return geoms[i]; }

	// Calls meet(geom) for each one from that place on whose box overlaps the given one.
	template <class Meet>
	void MeetFrom(i32 place, const dReal* box, Meet meet) const {
		const std::uint64_t own = FindSlices(box);
		u32 wanted = 15u << place % 4 & 15;
		for (i32 i = place / 4; i < (count + 3) / 4; i++, wanted = 15) {
			if (!ShareSlices(slices[i], own))
				continue;
			// A box without end overlaps the empty places behind the last one, too.
			if (i == count / 4)
				wanted &= (1u << count % 4) - 1;
			const dInt4 overlaps = (sides[0][i] <= box[4]) & (sides[3][i] >= box[0]) & (sides[1][i] <= box[5]) & (sides[4][i] >= box[1]) &
			                       (sides[2][i] <= box[6]) & (sides[5][i] >= box[2]);
			for (u32 found = dGetBits(overlaps) & wanted; found; found &= found - 1)
				meet(geoms[i * 4 + std::countr_zero(found)]);
		}
	}

private:
	// The slices of the world that a box touches, one bit each: along x in the low half, along z in the high one. Every 32nd slice
	// has the same bit. The slice at 0 is twice as wide, because that saves the rounding downwards.
	static std::uint64_t FindSlices(const dReal* box) {
		constexpr dReal WIDTH = 4, MOST = 1e6f;
		std::uint64_t slices = 0;
		for (i32 axis : {0, 2}) {
			const dReal from = box[axis] / WIDTH, to = box[4 + axis] / WIDTH;
			const bool isSmall = from > -MOST && to < MOST && to - from < 30;
			const i32 first = isSmall ? static_cast<i32>(from) : 0;
			const u32 bits = isSmall ? (2u << (static_cast<i32>(to) - first)) - 1 : ~0u;
			slices |= static_cast<std::uint64_t>(std::rotl(bits, first & 31)) << (axis * 16);
		}
		return slices;
	}

	static bool ShareSlices(std::uint64_t a, std::uint64_t b) { return static_cast<u32>(a & b) && (a & b) >> 32; }

	i32 count;
	dxGeom** geoms;
	dFloat4* sides[6];     // least x, y, z, then greatest
	std::uint64_t* slices; // of each four together
};

} // namespace physics
