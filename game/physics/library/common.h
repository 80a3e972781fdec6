// Numbers, vectors and matrices of the rigid-body library, with the small operations that every file needs.
// Vectors have four floats of which the first three count; rotations are 3 x 4 row-major matrices with an unused
// fourth column; quaternions are (w, x, y, z). Lengths are metres, y is up.
#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <initializer_list>

namespace physics {

using i32 = std::int32_t;
using u8 = std::uint8_t;
using u32 = std::uint32_t;
using dReal = float;
using dVector3 = dReal[4];
using dVector4 = dReal[4];
using dQuaternion = dReal[4];
using dMatrix3 = dReal[12];
// A box: the minimum corner, then the maximum corner, four floats each.
using dBounds = dReal[8];

// Stands for "no limit" in row bounds, stops, speeds and boxes.
inline constexpr dReal dInfinite = 1e30f;
inline constexpr dReal dPi = 3.14159265358979f;

struct dxSerializable;
struct dxSerializeContext;
struct dxWorld;
struct dxBody;
struct dAutoDisable;
struct dxForceStorage;
struct dxAttachInfo;
struct dMass;
struct dxGeom;
struct dxSpace;
struct dxTempDisabledInfo;
struct dxJoint;
struct dxJointNode;
struct dxJointGroup;
struct dxConstruction;
struct dxConstructionManager;
struct dxConstructionNode;

// A destroyed body or joint has no user data any more, but game code may still ask it for its world and gets null.
// Functions that allow this are marked, so that the sanitizer doesn't expect a living object.
#define PHYSICS_ASKS_DESTROYED __attribute__((no_sanitize("vptr")))

inline void dCopy4(dReal* to, const dReal* from) {
	for (int i = 0; i < 4; i++)
		to[i] = from[i];
}

inline void dCopy12(dReal* to, const dReal* from) {
	for (int i = 0; i < 12; i++)
		to[i] = from[i];
}

inline void dSet4(dReal* to, dReal x, dReal y, dReal z, dReal w = 0) {
	to[0] = x;
	to[1] = y;
	to[2] = z;
	to[3] = w;
}

inline void dSetIdentity(dReal* R) {
	for (int i = 0; i < 12; i++)
		R[i] = i % 5 == 0 ? 1.0f : 0.0f;
}

inline dReal dDot3(const dReal* a, const dReal* b) {
	return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

// Dot product of a row of one and a column of a matrix with rows of four.
inline dReal dDot3Column(const dReal* row, const dReal* column) {
	return row[0] * column[0] + row[1] * column[4] + row[2] * column[8];
}

inline dReal dLengthSquared3(const dReal* a) {
	return dDot3(a, a);
}

inline dReal dLength3(const dReal* a) {
	return std::sqrt(dDot3(a, a));
}

// out := a x b; the fourth component stays. out may not be a or b.
inline void dCross3(dReal* out, const dReal* a, const dReal* b) {
	out[0] = a[1] * b[2] - a[2] * b[1];
	out[1] = a[2] * b[0] - a[0] * b[2];
	out[2] = a[0] * b[1] - a[1] * b[0];
}

// The products below write three elements or 3 x 3 elements and leave the fourth column. out may not be an operand.

// out := A v
inline void dMultiply0_331(dReal* out, const dReal* A, const dReal* v) {
	out[0] = dDot3(A, v);
	out[1] = dDot3(A + 4, v);
	out[2] = dDot3(A + 8, v);
}

// out := transpose(A) v
inline void dMultiply1_331(dReal* out, const dReal* A, const dReal* v) {
	out[0] = dDot3Column(v, A);
	out[1] = dDot3Column(v, A + 1);
	out[2] = dDot3Column(v, A + 2);
}

// out := A B
inline void dMultiply0_333(dReal* out, const dReal* A, const dReal* B) {
	for (int row = 0; row < 3; row++)
		for (int column = 0; column < 3; column++)
			out[row * 4 + column] = dDot3Column(A + row * 4, B + column);
}

// out := transpose(A) B
inline void dMultiply1_333(dReal* out, const dReal* A, const dReal* B) {
	for (int row = 0; row < 3; row++)
		for (int column = 0; column < 3; column++)
			out[row * 4 + column] = A[row] * B[column] + A[4 + row] * B[4 + column] + A[8 + row] * B[8 + column];
}

} // namespace physics
