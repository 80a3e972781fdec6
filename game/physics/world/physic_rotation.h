// Vectors and rotations between the game, which holds the turned axes as rows, and the physics library,
// where they are columns. Lengths stay as they are.
#pragma once

#include "engine/math/matrix.h"
#include "game/physics/library/common.h"

inline QVec3 VectorToGame(const physics::dReal* vector) {
	return {vector[0], vector[1], vector[2]};
}

inline void RotationToPhysic(const QMatrix3& rotation, physics::dReal* out) {
	for (i32 axis = 0; axis < 3; axis++) {
		out[axis] = rotation.rows[axis].x;
		out[4 + axis] = rotation.rows[axis].y;
		out[8 + axis] = rotation.rows[axis].z;
		out[axis * 4 + 3] = 0;
	}
}

inline QMatrix3 RotationToGame(const physics::dReal* R) {
	return {{{R[0], R[4], R[8]}, {R[1], R[5], R[9]}, {R[2], R[6], R[10]}}};
}
