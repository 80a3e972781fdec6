#include "engine/math/plane.h"

#include <cmath>
#include <utility>

void PlaneSignBits(QPlane& plane) {
	i32 signs = 0;
	i32 alignedAxis = 3;
	for (i32 axis = 0; axis < 3; axis++) {
		f32 value = Component(plane.normal, axis);
		if (value < 0) {
			signs |= 1 << axis;
		}
		if (std::fabs(value) == 1) {
			alignedAxis = axis;
		}
	}
	plane.code = signs | alignedAxis << 3;
}

f32 PlaneRayFraction(const QPlane& plane, const QVec3& point, const QVec3& direction) {
	return -(Dot(plane.normal, point) + plane.distance) / Dot(plane.normal, direction);
}

QVec3 PlaneLineIntersection(const QPlane& plane, const QVec3& a, const QVec3& b) {
	return a + (b - a) * PlaneRayFraction(plane, a, b - a);
}

bool PlaneIntersect3(const QPlane& a, const QPlane& b, const QPlane& c, QVec3* out) {
	QVec3 bc = Cross(b.normal, c.normal);
	f32 determinant = Dot(a.normal, bc);
	if (std::fabs(determinant) < 1e-6f) {
		return false;
	}
	QVec3 sum = a.distance * bc + b.distance * Cross(c.normal, a.normal) + c.distance * Cross(a.normal, b.normal);
	*out = -sum / determinant;
	return true;
}

void PlaneBoxCorners(const QPlane& plane, QVec3& near, QVec3& far) {
	for (i32 axis = 0; axis < 3; axis++) {
		if (Component(plane.normal, axis) < 0) {
			std::swap(Component(near, axis), Component(far, axis));
		}
	}
}
