// Upright boxes. All tests include the boundary.
#pragma once

#include "engine/math/matrix.h"

// Holds nothing; the start for collecting points.
inline constexpr BBox EMPTY_BOX = {{1e30f, 1e30f, 1e30f}, {-1e30f, -1e30f, -1e30f}};
// Farther than any level reaches, and small enough to be multiplied.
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
// From the box to the nearest point of the other one; zero when they overlap.
QVec3 BBoxDistanceVector(const BBox& box, const BBox& other);
// Whether the box, grown by the margin on every side, lies inside the other one.
bool BBoxInsideWithMargin(const BBox& box, const BBox& other, const QVec3& margin);
// A cube with the same centre that reaches the box's largest side in every direction.
BBox BBoxToCube(const BBox& box);
// Grows x and z on each side by the factor times the side.
BBox BBoxScaleHorizontal(const BBox& box, f32 factor);
// The upright box around the transformed corners; it replaces the box and is returned.
BBox BBoxTransform(BBox& box, const QMatrix4& matrix);
// Everything that a box relative to a moving point touches on the way.
BBox BBoxSweep(const QVec3& start, const QVec3& end, const BBox& box);
// Where the ray from the centre leaves a box around the origin; else the direction as it was.
QVec3 BBoxExitPoint(const BBox& box, const QVec3& direction);

// A segment as half its way and its middle, which is how the test below wants it.
struct CentredSegment {
	QVec3 half;
	QVec3 middle;
};

CentredSegment SegmentToCentreExtent(const QVec3& a, const QVec3& b);
bool BBoxIntersectsCentredSegment(const BBox& box, const CentredSegment& segment);
bool BBoxIntersectsSegment(const BBox& box, const QVec3& a, const QVec3& b);
