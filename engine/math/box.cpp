#include "engine/math/box.h"

#include <algorithm>
#include <cmath>

void BBoxAddPoint(BBox& box, const QVec3& point) {
	box.min = {std::min(box.min.x, point.x), std::min(box.min.y, point.y), std::min(box.min.z, point.z)};
	box.max = {std::max(box.max.x, point.x), std::max(box.max.y, point.y), std::max(box.max.z, point.z)};
}

void BBoxAddBox(BBox& box, const BBox& other) {
	BBoxAddPoint(box, other.min);
	BBoxAddPoint(box, other.max);
}

bool BBoxOverlapsCube(const BBox& box, const QVec3& center, f32 radius) {
	QVec3 reach = {radius, radius, radius};
	return BBoxOverlaps(box, {center - reach, center + reach});
}

bool BBoxContainsPoint(const BBox& box, const QVec3& point) {
	return BBoxOverlaps(box, {point, point});
}

QVec3 BBoxClosestPoint(const BBox& box, const QVec3& point) {
	QVec3 closest;
	for (i32 axis = 0; axis < 3; axis++) {
		f32 value = std::min(Component(point, axis), Component(box.max, axis));
		Component(closest, axis) = std::max(value, Component(box.min, axis));
	}
	return closest;
}

QVec3 BBoxDistanceVector(const BBox& box, const BBox& other) {
	if (BBoxOverlaps(box, other)) {
		return {};
	}
	QVec3 there = BBoxClosestPoint(other, BBoxCenter(box));
	return there - BBoxClosestPoint(box, there);
}

bool BBoxInsideWithMargin(const BBox& box, const BBox& other, const QVec3& margin) {
	return BBoxContainsPoint(other, box.min - margin) && BBoxContainsPoint(other, box.max + margin);
}

BBox BBoxToCube(const BBox& box) {
	QVec3 sides = box.max - box.min;
	f32 largest = std::max({sides.x, sides.y, sides.z});
	QVec3 reach = {largest, largest, largest};
	QVec3 center = BBoxCenter(box);
	return {center - reach, center + reach};
}

BBox BBoxScaleHorizontal(const BBox& box, f32 factor) {
	QVec3 growth = (box.max - box.min) * factor;
	growth.y = 0;
	return {box.min - growth, box.max + growth};
}

// A corner is the sum of one product for each axis, and the position. So the least corner has the lesser product of each axis.
BBox BBoxTransform(BBox& box, const QMatrix4& matrix) {
	BBox around;
	for (i32 to = 0; to < 3; to++) {
		f32 low[3], high[3];
		for (i32 from = 0; from < 3; from++) {
			const f32 a = Component(box.min, from) * matrix.m[from][to], b = Component(box.max, from) * matrix.m[from][to];
			low[from] = std::min(a, b);
			high[from] = std::max(a, b);
		}
		Component(around.min, to) = low[0] + low[1] + low[2] + matrix.m[3][to];
		Component(around.max, to) = high[0] + high[1] + high[2] + matrix.m[3][to];
	}
	return box = around;
}

BBox BBoxSweep(const QVec3& start, const QVec3& end, const BBox& box) {
	BBox way = {start, start};
	BBoxAddPoint(way, end);
	return {way.min + box.min, way.max + box.max};
}

QVec3 BBoxExitPoint(const BBox& box, const QVec3& direction) {
	f32 furthest = 0;
	for (i32 axis = 0; axis < 3; axis++) {
		furthest = std::max({furthest, std::fabs(Component(box.min, axis)), std::fabs(Component(box.max, axis))});
	}
	QVec3 ray = Normalized(direction) * ((furthest + 1) * (furthest + 1));
	f32 nearest = 2;
	for (i32 axis = 0; axis < 3; axis++) {
		f32 way = Component(ray, axis);
		f32 face = std::fabs(way > 0 ? Component(box.max, axis) : Component(box.min, axis));
		if (way != 0) {
			nearest = std::min(nearest, face / std::fabs(way));
		}
	}
	return nearest <= 1 ? ray * nearest : direction;
}

CentredSegment SegmentToCentreExtent(const QVec3& a, const QVec3& b) {
	return {(b - a) * 0.5f, (a + b) * 0.5f};
}

static QVec3 Absolute(const QVec3& v) {
	return {std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)};
}

// Looks for an axis on which the two don't overlap: first the box's three axes, then their cross products with the
// segment's direction.
bool BBoxIntersectsCentredSegment(const BBox& box, const CentredSegment& segment) {
	QVec3 e = (box.max - box.min) * 0.5f;
	QVec3 t = Absolute(segment.middle - BBoxCenter(box));
	QVec3 d = Absolute(segment.half);
	if (t.x > e.x + d.x || t.y > e.y + d.y || t.z > e.z + d.z) {
		return false;
	}
	QVec3 across = Absolute(Cross(segment.half, segment.middle - BBoxCenter(box)));
	return !(across.x > e.y * d.z + e.z * d.y || across.y > e.z * d.x + e.x * d.z || across.z > e.x * d.y + e.y * d.x);
}

bool BBoxIntersectsSegment(const BBox& box, const QVec3& a, const QVec3& b) {
	return BBoxIntersectsCentredSegment(box, SegmentToCentreExtent(a, b));
}
