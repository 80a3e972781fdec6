#include "game/physics/library/step/fast_bodies.h"

#include <algorithm>

namespace physics {

using namespace lanes;

namespace {

// The same four floats of each body.
template <i32 N>
INLINE Four GatherRow(dxBody* const* from, dReal (dxBody::*field)[N], i32 row = 0) {
	return Four{dLoad4(from[0]->*field + 4 * row), dLoad4(from[1]->*field + 4 * row), dLoad4(from[2]->*field + 4 * row),
	            dLoad4(from[3]->*field + 4 * row)}
	    .Transposed();
}
template <i32 N>
INLINE void ScatterRow(dxBody* const* to, dReal (dxBody::*field)[N], i32 row, const Four& values) {
	const Four each = values.Transposed();
	dStore4(to[0]->*field + 4 * row, each.a);
	dStore4(to[1]->*field + 4 * row, each.b);
	dStore4(to[2]->*field + 4 * row, each.c);
	dStore4(to[3]->*field + 4 * row, each.d);
}
template <i32 N>
INLINE Vector GatherVector(dxBody* const* from, dReal (dxBody::*field)[N], i32 row = 0) {
	const Four v = GatherRow(from, field, row);
	return {v.a, v.b, v.c};
}

} // namespace

static void StartFour(dxBody* const* four, dMovingBody* const* moving, dBodyInertia* const* inertias, dReal time) {
	// The rows of the rotation matrix are the world's axes as the body sees them.
	const Vector x = GatherVector(four, &dxBody::R, 0), y = GatherVector(four, &dxBody::R, 1);
	const Vector z = GatherVector(four, &dxBody::R, 2);
	const Vector ownX = GatherVector(four, &dxBody::invI, 0), ownY = GatherVector(four, &dxBody::invI, 1);
	const Vector ownZ = GatherVector(four, &dxBody::invI, 2);
	const Tensor own = {ownX.x, ownX.y, ownX.z, ownY.y, ownY.z, ownZ.z};
	const Vector turnX = own * x, turnY = own * y, turnZ = own * z;
	const Tensor inertia = {Dot(turnX, x), Dot(turnX, y), Dot(turnX, z), Dot(turnY, y), Dot(turnY, z), Dot(turnZ, z)};
	const Lanes invMass = {four[0]->invMass, four[1]->invMass, four[2]->invMass, four[3]->invMass};
	const Vector centre = GatherVector(four, &dxBody::pos);
	const Vector force = GatherVector(four, &dxBody::facc), torque = GatherVector(four, &dxBody::tacc);
	const Vector linear = GatherVector(four, &dxBody::lvel) + force * (invMass * time);
	const Vector angular = GatherVector(four, &dxBody::avel) + inertia * torque * (Lanes{} + time);

	Scatter(moving, &dMovingBody::linear, {linear.x, linear.y, linear.z, invMass});
	Scatter(moving, &dMovingBody::angular, {angular.x, angular.y, angular.z, centre.z});
	Scatter(moving, &dMovingBody::inertia1, {inertia.xx, inertia.xy, inertia.xz, centre.x});
	Scatter(moving, &dMovingBody::inertia2, {inertia.yy, inertia.yz, inertia.zz, centre.y});
	Scatter(inertias, &dBodyInertia::x, {inertia.xx, inertia.xy, inertia.xz, Lanes{}});
	Scatter(inertias, &dBodyInertia::y, {inertia.xy, inertia.yy, inertia.yz, Lanes{}});
	Scatter(inertias, &dBodyInertia::z, {inertia.xz, inertia.yz, inertia.zz, Lanes{}});
	for (i32 i = 0; i < 4; i++)
		inertias[i]->invMass = four[i]->invMass;
}

void dStartBodies(dxBody* const* bodies, i32 count, dMovingBody* moving, dBodyInertia* inertia, dReal time) {
	for (i32 i = 0; i < count; i += 4) {
		dxBody* four[4];
		dMovingBody* records[4];
		dBodyInertia* inertias[4];
		for (i32 k = 0; k < 4; k++) {
			// The last body is repeated when there are fewer than four.
			const i32 index = std::min(i + k, count - 1);
			four[k] = bodies[index];
			records[k] = &moving[index];
			inertias[k] = &inertia[index];
		}
		StartFour(four, records, inertias, time);
	}
}

void dTurnBodies(dxBody* const* four, dReal time) {
	// The change of a quaternion is half the angular velocity times it.
	const Vector turn = GatherVector(four, &dxBody::avel) * (Lanes{} + time / 2);
	const Four q = GatherRow(four, &dxBody::q);
	Lanes w = q.a - (turn.x * q.b + turn.y * q.c + turn.z * q.d);
	Lanes x = q.b + (turn.x * q.a + turn.y * q.d - turn.z * q.c);
	Lanes y = q.c + (turn.y * q.a + turn.z * q.b - turn.x * q.d);
	Lanes z = q.d + (turn.z * q.a + turn.x * q.c - turn.y * q.b);
	const Lanes scale = 1 / SquareRoot(w * w + x * x + y * y + z * z);
	w *= scale, x *= scale, y *= scale, z *= scale;
	ScatterRow(four, &dxBody::q, 0, {w, x, y, z});
	const Lanes x2 = x + x, y2 = y + y, z2 = z + z;
	const Lanes xx = x2 * x, yy = y2 * y, zz = z2 * z, xy = x2 * y, xz = x2 * z, yz = y2 * z;
	const Lanes wx = x2 * w, wy = y2 * w, wz = z2 * w;
	ScatterRow(four, &dxBody::R, 0, {1 - yy - zz, xy - wz, xz + wy, Lanes{}});
	ScatterRow(four, &dxBody::R, 1, {xy + wz, 1 - xx - zz, yz - wx, Lanes{}});
	ScatterRow(four, &dxBody::R, 2, {xz - wy, yz + wx, 1 - xx - yy, Lanes{}});
}

} // namespace physics
