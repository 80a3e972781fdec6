// Upright boxes. All tests include the boundary.
#pragma once

#include "engine/math/matrix.h"

// An empty box, to start with when points are collected.
inline constexpr BBox EMPTY_BOX = {{1e30f, 1e30f, 1e30f}, {-1e30f, -1e30f, -1e30f}};
// Larger than any level, but small enough for multiplications.
inline constexpr BBox EVERYWHERE = {{-1e15f, -1e15f, -1e15f}, {1e15f, 1e15f, 1e15f}};

constexpr bool BBoxEquals(const BBox& a, const BBox& b) {
	return a.min == b.min && a.max == b.max;
}
constexpr QVec3 BBoxCenter(const BBox& box) {
	return (box.min + box.max) * 0.5f;
}
constexpr BBox BBoxMoved(const BBox& box, const QVec3& by) {
	return {box.min + by, box.max + by};
}

void BBoxAddPoint(BBox& box, const QVec3& point);
void BBoxAddBox(BBox& box, const BBox& other);
constexpr bool BBoxOverlaps(const BBox& a, const BBox& b) {
	return a.min.x <= b.max.x && a.max.x >= b.min.x && a.min.y <= b.max.y && a.max.y >= b.min.y && a.min.z <= b.max.z && a.max.z >= b.min.z;
}
bool BBoxOverlapsCube(const BBox& box, const QVec3& center, f32 radius);
bool BBoxContainsPoint(const BBox& box, const QVec3& point);
QVec3 BBoxClosestPoint(const BBox& box, const QVec3& point);
// The vector from the box to the nearest point of the other one; zero when they overlap.
QVec3 BBoxDistanceVector(const BBox& box, const BBox& other);
// Whether the box, enlarged by the margin on every side, is inside the other one.
bool BBoxInsideWithMargin(const BBox& box, const BBox& other, const QVec3& margin);
// A cube with the same centre, which extends in every direction by the length of the box's longest side.
BBox BBoxToCube(const BBox& box);
// Enlarges x and z on each side by the factor times the length of the side.
BBox BBoxScaleHorizontal(const BBox& box, f32 factor);
// Replaces the box by an upright one around its transformed corners, and returns it.
BBox BBoxTransform(BBox& box, const QMatrix4& matrix);
// The space that a box touches when it moves from start to end. The box is relative to the moving point.
BBox BBoxSweep(const QVec3& start, const QVec3& end, const BBox& box);
// Where the ray from the centre leaves a box around the origin. Without such a point the direction is returned unchanged.
QVec3 BBoxExitPoint(const BBox& box, const QVec3& direction);

// A segment, stored as its middle and half its length in each direction, as the test below needs it.
struct CentredSegment {
	QVec3 half;
	QVec3 middle;
};

CentredSegment SegmentToCentreExtent(const QVec3& a, const QVec3& b);
bool BBoxIntersectsCentredSegment(const BBox& box, const CentredSegment& segment);
bool BBoxIntersectsSegment(const BBox& box, const QVec3& a, const QVec3& b);
