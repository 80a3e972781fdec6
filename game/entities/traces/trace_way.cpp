#include "game/entities/traces/trace_way.h"

#include <bit>
#include <cmath>

#include "engine/math/vector.h"

TraceWay::TraceWay(const TraceRequest& request, const BBox& body) {
	// A trace stops at most its epsilon away from a surface; the rest allows for rounding.
	static constexpr QVec3 MARGIN = {4, 4, 4};
	const BBox box = {request.box->min - MARGIN, request.box->max + MARGIN}, &bounds = request.sweepBounds;
	const QVec3 way = *request.end - *request.start;
	const QVec3 middle = *request.start + *request.end + box.min + box.max;
	const QVec3 size = box.max - box.min;
	m_Segment = SegmentToCentreExtent(*request.start, *request.end);
	m_Body = box;
	m_Min = Float4{bounds.min.x, bounds.min.y, bounds.min.z, 0};
	m_Max = Float4{bounds.max.x, bounds.max.y, bounds.max.z, 0};
	for (i32 axis = 0; axis < 3; axis++) {
		m_Low[axis] = Float4{} + Component(bounds.min, axis);
		m_High[axis] = Float4{} + Component(bounds.max, axis);
	}
	m_Types = Int4{} + i32(request.filter.typeMask);
	m_X = MakeAxis(way.x, middle.x, size.x);
	m_Z = MakeAxis(way.z, middle.z, size.z);
	// Only the sides of a turned box are tested, so it also stops bodies beside its edges, at most the root of 3 times the
	// body's size away.
	m_TurnedReach = Float4{} + 1.7321f * VectorLength(body.max - body.min);
}

TraceWay::Axis TraceWay::MakeAxis(f32 way, f32 middle, f32 size) {
	const Float4 zero = {};
	return {zero + way, zero + std::fabs(way), zero + middle, zero + size};
}

// Whether the boxes overlap the bounds. Hidden entities have no type.
inline Int4 TraceWay::IsNear(const TBoxBlock& block, i32 i) const {
	Int4 isNear = (block.types[i] & m_Types) != 0;
	for (i32 axis = 0; axis < 3; axis++) {
		isNear &= (block.min[axis][i] <= m_High[axis]) & (block.max[axis][i] >= m_Low[axis]);
	}
	return isNear;
}

// Whether the body would meet the boxes if it moved on for ever in both directions.
inline Int4 TraceWay::Crosses(const TBoxBlock& block, i32 i) const {
	const Float4 reach = block.reach[i] + block.reach[i] + (block.reach[i] > 0 ? m_TurnedReach : Float4{});
	const Float4 sizeX = block.max[0][i] - block.min[0][i] + reach + m_X.size;
	const Float4 sizeZ = block.max[2][i] - block.min[2][i] + reach + m_Z.size;
	const Float4 toX = block.max[0][i] + block.min[0][i] - m_X.middle, toZ = block.max[2][i] + block.min[2][i] - m_Z.middle;
	return Absolute(toZ * m_X.way - toX * m_Z.way) <= sizeX * m_Z.length + sizeZ * m_X.length;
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

u32 TraceWay::Choose(const TBoxBlock& block, u32 among) const {
	if (block.isCurrent && GetBits((block.countedMin > m_Max) | (block.countedMax < m_Min))) {
		return 0;
	}
	const u32 near = TestFours(among, [&](i32 i) { return IsNear(block, i); });
	return TestFours(near, [&](i32 i) { return Crosses(block, i); });
}

bool TraceWay::Meets(const BBox& box, f32 reach) const {
	const f32 margin = reach > 0 ? reach + m_TurnedReach[0] * 0.5f : 0;
	const QVec3 grown = {margin, margin, margin};
	return BBoxIntersectsCentredSegment({box.min - m_Body.max - grown, box.max - m_Body.min + grown}, m_Segment);
}
