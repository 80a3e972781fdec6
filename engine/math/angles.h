// Angles in degrees and the axes that they turn.
#pragma once

#include "engine/math/matrix.h"

inline constexpr f64 DEGREES_PER_RADIAN = 180.0 / 3.14159265358979323846;
inline constexpr f64 RADIANS_PER_DEGREE = 3.14159265358979323846 / 180.0;

// The turned axes forward, up and side; each may be null.
void AngleVectors(const QEuler& angles, QVec3* forward, QVec3* up, QVec3* side);
QVec3 AngleForward(const QEuler& angles);
QVec3 AngleUpVector(const QEuler& angles);
QVec3 AngleSideVector(const QEuler& angles);
// The same as the rows of a rotation.
QMatrix3 AxesFromAngles(const QEuler& angles);

// The angles of a rotation. Straight up or down the roll is part of the heading.
QEuler Matrix3ToAngles(const QMatrix3& rotation);
QEuler Matrix4ToAngles(const QMatrix4& matrix);

// Elevation and heading of a direction, roll 0.
QEuler VectorToAngles(const QVec3& direction);
// The heading alone, from -270 to 90, and 270 straight along +z. See WrapDegrees.
f32 VectorYaw(const QVec3& direction);
f32 VectorPitch(const QVec3& direction);

// Folds an angle into 0 (included) to 360 (excluded).
f32 WrapDegrees(f32 angle);
// Folds an angle into -180 (excluded) to 180 (included): the shorter way round.
f32 WrapDegreesSigned(f32 angle);
