// Rotations that can be interpolated.
#pragma once

#include "engine/math/matrix.h"

struct QQuaternion {
	f32 x = 0, y = 0, z = 0, w = 1;
};

QQuaternion AnglesToQuaternion(const QEuler& angles);
QMatrix3 QuaternionToMatrix(const QQuaternion& q);
QQuaternion MatrixToQuaternion(const QMatrix3& rotation);
// The rotation a followed by b, as with matrices.
QQuaternion QuaternionMultiply(const QQuaternion& a, const QQuaternion& b);

// Spherical interpolation along the shorter arc.
QQuaternion QuaternionSlerp(const QQuaternion& a, const QQuaternion& b, f32 t);
// The same for quaternions of any length, and without choosing the shorter arc.
QQuaternion QuaternionSlerpNormalized(const QQuaternion& a, const QQuaternion& b, f32 t);
QEuler AnglesToQuaternionSlerp(const QEuler& a, const QEuler& b, f32 t);

// Rotates around an axis, by an angle in degrees.
QVec3 RotateVectorAroundAxis(const QVec3& vector, const QVec3& axis, f32 angle);
