// The accumulators of force and torque, which the next step empties.
#include "game/physics/library/bodies/body.h"

namespace physics {

namespace {

template <class... Values>
bool all_finite(Values... values) {
	return (std::isfinite(values) && ...);
}

void add3(dReal* sum, const dReal* v) {
	for (int i = 0; i < 3; i++)
		sum[i] += v[i];
}

// Force at the end of an arm from the body's position.
void add_at_arm(dxBody* body, const dReal* force, const dReal* arm) {
	// The torque is arm × force: an arm of (1, 0, 0) and a force of (0, 10, 0) give (0, 0, 10).
	// The arm and the force must both be in world axes.
	dVector3 torque;
	dCross3(torque, arm, force);
	add3(body->facc, force);
	add3(body->tacc, torque);
}

void arm_to(dxBody* body, dReal* arm, dReal x, dReal y, dReal z) {
	dSet4(arm, x - body->pos[0], y - body->pos[1], z - body->pos[2]);
}

} // namespace

// Looks only at the first three elements; the fourth is padding.
bool dIsValidVector(const dReal* vector) {
	return all_finite(vector[0], vector[1], vector[2]);
}

// A force with a NaN or an infinity is dropped silently, because no later addition could get it
// out of the sum again.
void dBodyAddForce(dxBody* body, dReal x, dReal y, dReal z) {
	const dVector3 force = {x, y, z, 0};
	if (dIsValidVector(force))
		add3(body->facc, force);
}

void dBodyAddTorque(dxBody* body, dReal x, dReal y, dReal z) {
	const dVector3 torque = {x, y, z, 0};
	if (dIsValidVector(torque))
		add3(body->tacc, torque);
}

// The force is given in the body's axes and turned into the world's before it is added.
void dBodyAddRelForce(dxBody* body, dReal x, dReal y, dReal z) {
	dVector3 force;
	dBodyVectorToWorld(body, x, y, z, force);
	if (all_finite(x, y, z))
		add3(body->facc, force);
}

void dBodyAddRelTorque(dxBody* body, dReal x, dReal y, dReal z) {
	dVector3 torque;
	dBodyVectorToWorld(body, x, y, z, torque);
	if (all_finite(x, y, z))
		add3(body->tacc, torque);
}

void dBodyAddForceAtPos(dxBody* body, dReal fx, dReal fy, dReal fz, dReal px, dReal py, dReal pz) {
	if (!all_finite(fx, fy, fz, px, py, pz))
		return;
	const dVector3 force = {fx, fy, fz, 0};
	dVector3 arm;
	arm_to(body, arm, px, py, pz);
	add_at_arm(body, force, arm);
	body->tacc[3] = 0;
}

// The force is in world axes but the point is in the body's. The point is only rotated, not
// shifted by the position, because add_at_arm wants an offset.
void dBodyAddForceAtRelPos(dxBody* body, dReal fx, dReal fy, dReal fz, dReal px, dReal py, dReal pz) {
	if (!all_finite(fx, fy, fz, px, py, pz))
		return;
	const dVector3 force = {fx, fy, fz, 0};
	dVector3 arm;
	dBodyVectorToWorld(body, px, py, pz, arm);
	add_at_arm(body, force, arm);
}

// The reverse mix: the force is in the body's axes and the point is in the world.
void dBodyAddRelForceAtPos(dxBody* body, dReal fx, dReal fy, dReal fz, dReal px, dReal py, dReal pz) {
	if (!all_finite(fx, fy, fz, px, py, pz))
		return;
	dVector3 force, arm;
	dBodyVectorToWorld(body, fx, fy, fz, force);
	arm_to(body, arm, px, py, pz);
	add_at_arm(body, force, arm);
}

// If one vector is invalid, the other is dropped too, so half a pair is never added.
void dBodyAddForceAndTorque(dxBody* body, const dReal* force, const dReal* torque) {
	if (!dIsValidVector(force) || !dIsValidVector(torque))
		return;
	for (int i = 0; i < 4; i++) {
		body->facc[i] += force[i];
		body->tacc[i] += torque[i];
	}
}

// Only computes the torque; the accumulators stay as they are. The caller's point is overwritten
// with its offset from the body, and invalid input leaves both arrays untouched.
void dBodyGetTorqueOfForceAtPos(dxBody* body, dReal* point, const dReal* force, dReal* torque) {
	if (!dIsValidVector(point) || !dIsValidVector(force))
		return;
	for (int i = 0; i < 4; i++)
		point[i] -= body->pos[i];
	dCross3(torque, point, force);
	torque[3] = 0;
}

// Replaces the sum instead of adding to it. A sleeping body keeps what it had.
void dBodySetForce(dxBody* body, dReal x, dReal y, dReal z) {
	if (dBodyIsEnabled(body))
		dSet4(body->facc, x, y, z);
}

void dBodySetTorque(dxBody* body, dReal x, dReal y, dReal z) {
	dSet4(body->tacc, x, y, z);
}

const dReal* dBodyGetForce(dxBody* body) {
	return body->facc;
}

const dReal* dBodyGetTorque(dxBody* body) {
	return body->tacc;
}

} // namespace physics
