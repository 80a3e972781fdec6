// Angles in degrees, and the axes that belong to them.
#pragma once

#include "engine/math/matrix.h"

inline constexpr f64 DEGREES_PER_RADIAN = 180.0 / 3.14159265358979323846;
inline constexpr f64 RADIANS_PER_DEGREE = 3.14159265358979323846 / 180.0;

// Computes the turned axes forward, up and side; each pointer may be null.
void AngleVectors(const QEuler& angles, QVec3* forward, QVec3* up, QVec3* side);
QVec3 AngleForward(const QEuler& angles);
QVec3 AngleUpVector(const QEuler& angles);
QVec3 AngleSideVector(const QEuler& angles);
// The same axes, as the rows of a rotation.
QMatrix3 AxesFromAngles(const QEuler& angles);

// The angles of a rotation. When it looks straight up or down, the roll is included in the heading.
QEuler Matrix3ToAngles(const QMatrix3& rotation);
QEuler Matrix4ToAngles(const QMatrix4& matrix);

// Elevation and heading of a direction, roll 0.
QEuler VectorToAngles(const QVec3& direction);
// Only the heading: from -270 to 90, or 270 for a direction straight along +z. See WrapDegrees.
f32 VectorYaw(const QVec3& direction);
f32 VectorPitch(const QVec3& direction);

// Folds an angle into 0 (included) to 360 (excluded).
f32 WrapDegrees(f32 angle);
// Folds an angle into -180 (excluded) to 180 (included): the shorter way round.
f32 WrapDegreesSigned(f32 angle);
