#include "game/entities/traces/trace_way.h"

#include <bit>
#include <cmath>

#include "engine/math/vector.h"

TraceWay::TraceWay(const TraceRequest& request) {
	// A trace stops at most its epsilon away from a surface; the rest allows for rounding.
	static constexpr QVec3 MARGIN = {4, 4, 4};
	const BBox& bounds = request.sweepBounds;
	m_Segment = SegmentToCentreExtent(*request.start, *request.end);
	m_Body = {request.box->min - MARGIN, request.box->max + MARGIN};
	m_Min = Float4{bounds.min.x, bounds.min.y, bounds.min.z, 0};
	m_Max = Float4{bounds.max.x, bounds.max.y, bounds.max.z, 0};
	for (i32 axis = 0; axis < 3; axis++) {
		m_Low[axis] = Float4{} + Component(bounds.min, axis);
		m_High[axis] = Float4{} + Component(bounds.max, axis);
	}
	m_Types = Int4{} + i32(request.filter.typeMask);
	// Only the sides of a turned box are tested, so it also stops bodies beside its edges, at most the root of 3 times half the
	// body's size away.
	m_fTurnedReach = 1.7321f * 0.5f * VectorLength(request.box->max - request.box->min);
}

// Whether the boxes overlap the bounds. Hidden entities have no type.
inline Int4 TraceWay::IsNear(const TBoxBlock& block, i32 i) const {
	Int4 isNear = (block.types[i] & m_Types) != 0;
	for (i32 axis = 0; axis < 3; axis++) {
		isNear &= (block.min[axis][i] <= m_High[axis]) & (block.max[axis][i] >= m_Low[axis]);
	}
	return isNear;
}

// Whether the body meets the boxes on its way. This is BBoxIntersectsCentredSegment for four boxes, which are larger by the body.
inline Int4 TraceWay::Crosses(const TBoxBlock& block, i32 i) const {
	const Float4 margin = block.reach[i] > 0 ? block.reach[i] + m_fTurnedReach : Float4{};
	const QVec3 &way = m_Segment.half, length = {std::fabs(way.x), std::fabs(way.y), std::fabs(way.z)};
	Float4 half[3], aside[3];
	Int4 isMissed = {};
	for (i32 axis = 0; axis < 3; axis++) {
		const Float4 min = block.min[axis][i] - Component(m_Body.max, axis) - margin;
		const Float4 max = block.max[axis][i] - Component(m_Body.min, axis) + margin;
		half[axis] = (max - min) * 0.5f;
		aside[axis] = Component(m_Segment.middle, axis) - (min + max) * 0.5f;
		isMissed |= Absolute(aside[axis]) > half[axis] + Component(length, axis);
	}
	for (i32 axis = 0; axis < 3; axis++) {
		const i32 b = (axis + 1) % 3, c = (axis + 2) % 3;
		const Float4 across = Component(way, b) * aside[c] - Component(way, c) * aside[b];
		isMissed |= Absolute(across) > half[b] * Component(length, c) + half[c] * Component(length, b);
	}
	return ~isMissed;
}

// Calls test(i) for each group of four to which one of the bits belongs, and returns the bits for which it answers with true.
template <class Test>
static u32 TestFours(u32 bits, Test test) {
	u32 found = 0;
	for (u32 left = bits; left;) {
		const i32 first = std::countr_zero(left) & ~3;
		found |= GetBits(test(first / 4)) << first;
		left &= ~(ALL_FOUR << first);
	}
	return found & bits;
}

u32 TraceWay::Choose(const TBoxBlock& block) const {
	if (block.isCurrent && GetBits((block.countedMin > m_Max) | (block.countedMax < m_Min))) {
		return 0;
	}
	const u32 all = ~0u >> (TBoxBlock::CAPACITY - block.count); // no room has an empty block
	const u32 near = TestFours(all, [&](i32 i) { return IsNear(block, i); });
	return TestFours(near, [&](i32 i) { return Crosses(block, i); });
}

bool TraceWay::Meets(const BBox& box) const {
	return BBoxIntersectsCentredSegment({box.min - m_Body.max, box.max - m_Body.min}, m_Segment);
}
