// Planes: the points p with normal . p + distance = 0.
#pragma once

#include "engine/math/vector.h"

struct QPlane {
	QVec3 normal;
	f32 distance = 0;
	// Bits 0 to 2 are set when x, y or z of the normal is negative. The other bits are the axis that the normal is parallel
	// to, or 3.
	i32 code = 0;
};

// Computes the code from the normal.
void PlaneSignBits(QPlane& plane);
// Where the infinite line through a and b meets the plane.
QVec3 PlaneLineIntersection(const QPlane& plane, const QVec3& a, const QVec3& b);
f32 PlaneRayFraction(const QPlane& plane, const QVec3& point, const QVec3& direction);
// The point where three planes meet; false when there is none.
bool PlaneIntersect3(const QPlane& a, const QPlane& b, const QPlane& c, QVec3* out);
// Replaces a box's corners by its nearest and farthest corner along the normal.
void PlaneBoxCorners(const QPlane& plane, QVec3& near, QVec3& far);
