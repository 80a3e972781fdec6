// Pose, velocity and mass of bodies.
#include <algorithm>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/world.h"

namespace physics {

void dBodyMoved(dxBody* body) {
	for (dxGeom* geom = body->geom; geom; geom = geom->body_next)
		dGeomMoved(geom);
}

// The idle positions move along, so that a placement by hand does not look like movement to the
// idle watch.
void dBodySetPositionVector(dxBody* body, const dReal* position) {
	dCopy4(body->pos, position);
	dCopy4(body->idle_pos0, position);
	dCopy4(body->idle_pos1, position);
	dBodyMoved(body);
}

void dBodySetPosition(dxBody* body, dReal x, dReal y, dReal z) {
	const dVector3 position = {x, y, z, 0};
	dBodySetPositionVector(body, position);
}

void dBodySetPositionFromGeom(dxBody* body, dReal x, dReal y, dReal z) {
	dBodySetPosition(body, x, y, z);
}

// The input need not have unit length, but R must come from the normalized q: (2, 0, 0, 0) becomes
// (1, 0, 0, 0), which is no rotation.
void dBodySetQuaternion(dxBody* body, const dReal* q) {
	dCopy4(body->q, q);
	dNormalize4(body->q);
	dRfromQ(body->R, body->q);
	dCopy4(body->idle_q0, body->q);
	dCopy4(body->idle_q1, body->q);
	dBodyMoved(body);
}

// The matrix is not stored as given. It goes through a unit quaternion, from which R is rebuilt,
// and this removes drift from a matrix that is no longer quite orthogonal.
void dBodySetRotation(dxBody* body, const dReal* R) {
	dQuaternion q;
	dQfromR(q, R);
	dBodySetQuaternion(body, q);
}

// Passing the body's own R works, because it is fully read into a local quaternion before it is
// overwritten.
void dBodyNormalizeRotation(dxBody* body) {
	dBodySetRotation(body, body->R);
}

void dBodySetLinearVel(dxBody* body, dReal x, dReal y, dReal z) {
	dSet4(body->lvel, x, y, z);
}

void dBodySetAngularVel(dxBody* body, dReal x, dReal y, dReal z) {
	dSet4(body->avel, x, y, z);
}

void dBodySetLinearVelVector(dxBody* body, const dReal* velocity) {
	dCopy4(body->lvel, velocity);
}

// The pointer leads to the body's own array, so later moves show through it.
const dReal* dBodyGetPosition(dxBody* body) {
	return body->pos;
}

const dReal* dBodyGetRotation(dxBody* body) {
	return body->R;
}

const dReal* dBodyGetQuaternion(dxBody* body) {
	return body->q;
}

const dReal* dBodyGetLinearVel(dxBody* body) {
	return body->lvel;
}

const dReal* dBodyGetAngularVel(dxBody* body) {
	return body->avel;
}

static bool is_usable(const dMass& mass) {
	auto finite = [](dReal value) { return std::isfinite(value); };
	return mass.mass > 0 && finite(mass.mass) && std::all_of(mass.c, mass.c + 3, finite) && std::all_of(mass.I, mass.I + 12, finite);
}

void dBodySetMass(dxBody* body, const dMass* mass) {
	// A single body with an invalid mass would turn the poses of its whole island into NaN.
	if (!is_usable(*mass))
		return;
	body->mass = *mass;
	// Finite values can still form a matrix without an inverse, such as one of zeros; the identity
	// then takes its place.
	if (!dInvertPDMatrix3(mass->I, body->invI))
		dSetIdentity(body->invI);
	body->invMass = 1.0f / mass->mass;
}

void dBodyGetMass(dxBody* body, dMass* mass) {
	*mass = body->mass;
}

dReal dBodyGetMassValue(dxBody* body) {
	return body->mass.mass;
}

// The gravity pointer leads either to the world's shared vector or to an array that the body owns,
// and comparing the addresses tells which. A call that changes nothing must return early, or it
// would leak the array or free the world's. A new array is not filled here.
void dBodyOwnGravity(dxBody* body, bool own) {
	dReal* worlds = body->world->gravity;
	if (own == (body->gravity != worlds))
		return;
	if (!own)
		dWorldFree(body->gravity, sizeof(dVector3));
	body->gravity = own ? dWorldAllocArray<dReal>(4) : worlds;
}

void dBodySetGravity(dxBody* body, const dReal* gravity) {
	// Without an array of its own, the body would write into the gravity of the whole world.
	dBodyOwnGravity(body, true);
	dCopy4(body->gravity, gravity);
}

int dBodyGetGravityMode(dxBody* body) {
	return !body->Has(dBODY_NO_GRAVITY);
}

void dBodySetDamping(dxBody* body, dReal angular, dReal linear) {
	body->ang_damping = angular;
	body->lin_damping = linear;
}

void dBodySetFiniteRotationMode(dxBody* body, int mode) {
	body->flags &= ~(dBODY_FINITE_ROTATION | dBODY_FINITE_ROTATION_AXIS);
	if (!mode)
		return;
	body->flags |= dBODY_FINITE_ROTATION;
	// The stored axis outlives the mode, so turning the mode on again picks up an axis set
	// earlier.
	const dReal* axis = body->finite_rot_axis;
	if (axis[0] != 0 || axis[1] != 0 || axis[2] != 0)
		body->flags |= dBODY_FINITE_ROTATION_AXIS;
}

int dBodyGetFiniteRotationMode(dxBody* body) {
	return body->Has(dBODY_FINITE_ROTATION);
}

void dBodySetFiniteRotationAxis(dxBody* body, dReal x, dReal y, dReal z) {
	dSet4(body->finite_rot_axis, x, y, z);
	// A zero axis has no direction to normalize and means that no axis is set. An axis of (0, 3,
	// 4) is stored as (0, 0.6, 0.8).
	if (x != 0 || y != 0 || z != 0) {
		dNormalize3(body->finite_rot_axis);
		body->flags |= dBODY_FINITE_ROTATION_AXIS;
	} else {
		body->flags &= ~dBODY_FINITE_ROTATION_AXIS;
	}
}

void dBodyGetFiniteRotationAxis(dxBody* body, dReal* axis) {
	dSet4(axis, body->finite_rot_axis[0], body->finite_rot_axis[1], body->finite_rot_axis[2]);
}

// Adds avel × arm to the linear velocity: turning at (0, 0, 2) with an arm of (1, 0, 0) adds (0,
// 2, 0).
void dBodyGetRelPointVel(dxBody* body, dReal x, dReal y, dReal z, dReal* velocity) {
	const dVector3 relative = {x, y, z, 0};
	dVector3 arm, turning;
	dMultiply0_331(arm, body->R, relative);
	dCross3(turning, body->avel, arm);
	dSet4(velocity, body->lvel[0] + turning[0], body->lvel[1] + turning[1], body->lvel[2] + turning[2]);
}

// Undoes the pose in reverse: first the position is subtracted, then the transposed R, which is
// the inverse of a rotation, turns the rest into the body's axes.
void dBodyGetPosRelPoint(dxBody* body, dReal x, dReal y, dReal z, dReal* point) {
	const dVector3 away = {x - body->pos[0], y - body->pos[1], z - body->pos[2], 0};
	dMultiply1_331(point, body->R, away);
	point[3] = 0;
}

// For directions and offsets only, since the position plays no part. dBodyVectorFromWorld is the
// inverse.
void dBodyVectorToWorld(dxBody* body, dReal x, dReal y, dReal z, dReal* vector) {
	const dVector3 relative = {x, y, z, 0};
	dMultiply0_331(vector, body->R, relative);
	vector[3] = 0;
}

void dBodyVectorFromWorld(dxBody* body, dReal x, dReal y, dReal z, dReal* vector) {
	const dVector3 global = {x, y, z, 0};
	dMultiply1_331(vector, body->R, global);
	vector[3] = 0;
}

} // namespace physics
