// Rotations and placements. Vectors are rows: a point p becomes p * M, and a * b applies a first.
#pragma once

#include "engine/math/vector.h"

// Rows 0 to 2 are the axes forward, up and side.
struct QMatrix3 {
	QVec3 rows[3];
};

inline constexpr QMatrix3 IDENTITY_MATRIX3 = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
inline constexpr QMatrix4 IDENTITY_MATRIX = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// Adds up the three axes, each multiplied by its component of v.
constexpr QVec3 RotateVector(const QVec3& v, const QMatrix3& m) {
	return v.x * m.rows[0] + v.y * m.rows[1] + v.z * m.rows[2];
}

QMatrix3 Matrix3Multiply(const QMatrix3& a, const QMatrix3& b);
void Matrix3MultiplyInPlace(QMatrix3& a, const QMatrix3& b); // a = a * b
void Matrix3Transpose(QMatrix3& m);                          // of a rotation: its inverse

void MatrixIdentity(QMatrix4& m);
QMatrix4 Matrix4FromMatrix3(const QMatrix3& rotation); // at the origin
QMatrix3 Matrix3FromMatrix4(const QMatrix4& m);        // without the position
QMatrix4 MatrixMultiply(const QMatrix4& a, const QMatrix4& b);
void MatrixMultiplyInPlace(QMatrix4& a, const QMatrix4& b); // a = a * b
// Inverts in place. Always returns true; a matrix that has no inverse stays unchanged.
bool MatrixInverse(QMatrix4& m);

QVec3 MatrixTransformPoint(const QMatrix4& m, const QVec3& point);
QVec3 MatrixProjectPoint(const QMatrix4& m, const QVec3& point);  // divided by its fourth element
QVec3 MatrixRotateVector(const QMatrix4& m, const QVec3& vector); // without the position
void MatrixSetTranslation(QMatrix4& m, const QVec3& position);
QVec3 MatrixGetTranslation(const QMatrix4& m);

// Rotates around an axis of length 1, in radians.
QMatrix4 MatrixRotationAxis(const QVec3& axis, f32 angle);
QMatrix4 MatrixTranslation(f32 x, f32 y, f32 z);
QMatrix4 MatrixOrthoOffCenter(f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far);
QMatrix4 MatrixFrustum(f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far);
