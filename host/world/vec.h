// Vectors and rotations in double precision, for the geometry of the world.
#pragma once

#include "engine/types.h"

#include <algorithm>
#include <cmath>

struct Vec {
	f64 x = 0, y = 0, z = 0;

	Vec() = default;
	constexpr Vec(f64 x, f64 y, f64 z) : x(x), y(y), z(z) {}
	constexpr Vec(const QVec3& v) : x(v.x), y(v.y), z(v.z) {}

	f64 operator[](i32 axis) const { return (&x)[axis]; }
	f64& operator[](i32 axis) { return (&x)[axis]; }
	Vec operator-() const { return {-x, -y, -z}; }
	Vec& operator+=(const Vec& b) { return *this = {x + b.x, y + b.y, z + b.z}; }
};

inline Vec operator+(const Vec& a, const Vec& b) {
	return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Vec operator-(const Vec& a, const Vec& b) {
	return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Vec operator*(const Vec& a, f64 k) {
	return {a.x * k, a.y * k, a.z * k};
}
inline f64 Dot(const Vec& a, const Vec& b) {
	return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vec Cross(const Vec& a, const Vec& b) {
	return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline f64 Length(const Vec& a) {
	return std::sqrt(Dot(a, a));
}
inline Vec Min(const Vec& a, const Vec& b) {
	return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
}
inline Vec Max(const Vec& a, const Vec& b) {
	return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
}
inline f64 MaxAbs(const Vec& a) {
	return std::max(std::fabs(a.x), std::max(std::fabs(a.y), std::fabs(a.z)));
}
// How far a box with these half extents extends along the direction.
inline f64 Reach(const Vec& half, const Vec& n) {
	return std::fabs(n.x) * half.x + std::fabs(n.y) * half.y + std::fabs(n.z) * half.z;
}
inline QVec3 ToFloat(const Vec& a) {
	return {f32(a.x), f32(a.y), f32(a.z)};
}

// A rotation, stored as the directions of the axes forward, up and side.
struct Rotation {
	Vec rows[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

	Rotation() = default;
	explicit Rotation(const QEuler& angles);

	Vec Out(const Vec& v) const { return rows[0] * v.x + rows[1] * v.y + rows[2] * v.z; }
	Vec In(const Vec& v) const { return {Dot(v, rows[0]), Dot(v, rows[1]), Dot(v, rows[2])}; }
	QEuler Angles() const;
};
// Rotates first by a, then by b.
Rotation operator*(const Rotation& a, const Rotation& b);

// A local frame. Points are converted to the outside by the rotation, then the position.
struct Frame {
	Rotation rotation;
	Vec position;

	Vec Out(const Vec& p) const { return rotation.Out(p) + position; }
	Vec In(const Vec& p) const { return rotation.In(p - position); }
	QMatrix4 Matrix() const;
};
Frame operator*(const Frame& a, const Frame& b);
// The frame between two others; 0 gives a and 1 gives b.
Frame Blend(const Frame& a, const Frame& b, f64 share);

struct Quat {
	f64 x = 0, y = 0, z = 0, w = 1;
};
Quat ToQuat(const Rotation& rotation);
Rotation FromQuat(const Quat& q); // the quaternion need not have unit length
