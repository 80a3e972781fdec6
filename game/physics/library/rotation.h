// Rotations as matrices and quaternions, and the directions that go with them.
#pragma once

#include "game/physics/library/float4.h"

namespace physics {

// Scale to length 1. The zero vector becomes (1, 0, 0), the zero quaternion the identity; a fourth component of a
// vector stays.
void dNormalize3(dReal* a);
void dNormalize4(dReal* q);
// The same for a vector whose fourth float is 0, for further calculations with four floats at once.
inline dFloat4 dNormalized(dFloat4 v) {
	const dReal squares = dSum(v * v);
	if (squares > 1e-20f && squares < 1e20f)
		return v * (1 / std::sqrt(squares));
	dVector3 a;
	dStore4(a, v);
	dNormalize3(a);
	return dLoad4(a);
}

// Two unit vectors that are at right angles to n and to each other, with 0 as their fourth floats; n must have length 1.
void dPlaneSpace(const dReal* n, dReal* p, dReal* q);

void dQSetIdentity(dReal* q);
void dQFromAxisAndAngle(dReal* q, dReal ax, dReal ay, dReal az, dReal angle);

// Products of quaternions: 0 takes both as they are, 1 the conjugate of a, 2 the conjugate of b, 3 both conjugates.
// out may not be an operand.
void dQMultiply0(dReal* out, const dReal* a, const dReal* b);
void dQMultiply1(dReal* out, const dReal* a, const dReal* b);
void dQMultiply2(dReal* out, const dReal* a, const dReal* b);
void dQMultiply3(dReal* out, const dReal* a, const dReal* b);

// Matrix and quaternion of the same rotation. The matrix gets a zero fourth column; q must have length 1.
void dRfromQ(dReal* R, const dReal* q);
void dQfromR(dReal* q, const dReal* R);

// Change of q in one second under the angular velocity w.
void dDQfromW(dReal* dq, const dReal* w, const dReal* q);

void dRFromAxisAndAngle(dReal* R, dReal ax, dReal ay, dReal az, dReal angle);
// A rotation whose z axis points along the given direction; the identity when the direction is zero.
void dRFromZAxis(dReal* R, dReal ax, dReal ay, dReal az);

} // namespace physics
