// Arithmetic of points and directions.
#pragma once

#include <algorithm>
#include <cmath>

#include "engine/types.h"

constexpr QVec3 operator+(const QVec3& a, const QVec3& b) {
	return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr QVec3 operator-(const QVec3& a, const QVec3& b) {
	return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr QVec3 operator-(const QVec3& v) {
	return {-v.x, -v.y, -v.z};
}
constexpr QVec3 operator*(const QVec3& v, f32 factor) {
	return {v.x * factor, v.y * factor, v.z * factor};
}
constexpr QVec3 operator*(f32 factor, const QVec3& v) {
	return v * factor;
}
constexpr QVec3 operator/(const QVec3& v, f32 divisor) {
	return {v.x / divisor, v.y / divisor, v.z / divisor};
}
constexpr QVec3& operator+=(QVec3& a, const QVec3& b) {
	return a = a + b;
}
constexpr QVec3& operator-=(QVec3& a, const QVec3& b) {
	return a = a - b;
}
constexpr QVec3& operator*=(QVec3& v, f32 factor) {
	return v = v * factor;
}
constexpr bool operator==(const QVec3& a, const QVec3& b) {
	return a.x == b.x && a.y == b.y && a.z == b.z;
}

constexpr f32 Dot(const QVec3& a, const QVec3& b) {
	return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr QVec3 Cross(const QVec3& a, const QVec3& b) {
	return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
constexpr f32 VectorLengthSquared(const QVec3& v) {
	return Dot(v, v);
}
inline f32 VectorLength(const QVec3& v) {
	return std::sqrt(Dot(v, v));
}
inline f32 Distance(const QVec3& a, const QVec3& b) {
	return VectorLength(a - b);
}

// The direction with length 1, or the zero vector when it is shorter than 0.000001.
inline QVec3 Normalized(const QVec3& v) {
	f32 length = VectorLength(v);
	return length < 1e-6f ? QVec3{} : v / length;
}

// The part that lies in the horizontal plane.
constexpr QVec3 Horizontal(const QVec3& v) {
	return {v.x, 0, v.z};
}

// The components by number: 0 x, 1 y, 2 z.
constexpr f32 Component(const QVec3& v, i32 axis) {
	return axis == 0 ? v.x : axis == 1 ? v.y : v.z;
}
constexpr f32& Component(QVec3& v, i32 axis) {
	return axis == 0 ? v.x : axis == 1 ? v.y : v.z;
}

// Spherical interpolation between two directions of any length.
QVec3 VectorSlerp(const QVec3& a, const QVec3& b, f32 t);

// The cosine of the angle between two directions of any length; 0 when one of them has no length.
inline f32 CosineBetween(const QVec3& a, const QVec3& b) {
	return std::clamp(Dot(Normalized(a), Normalized(b)), -1.0f, 1.0f);
}

// The distance from a point to the infinite line through a and b, and to the segment between them.
f32 PointLineDistance(const QVec3& point, const QVec3& a, const QVec3& b);
f32 PointSegmentDistance(const QVec3& point, const QVec3& a, const QVec3& b);

// 1 / sqrt(x) to about 0.2 percent.
f32 FastInvSqrt(f32 x);
