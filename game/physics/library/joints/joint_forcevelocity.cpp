/*
 * Fills one constraint row that drives the first body along the direction of a stored vector, with
 * the vector's length as the target speed. GetInfo1 announces the row and GetInfo2 writes it.
 * Rebind leaves the vector as it is, because GetInfo2 uses it directly in world axes.
 */
#include "game/physics/library/joints/joint_forcevelocity.h"

#include "game/physics/library/bodies/body.h"

namespace physics {

const dxJointTypeRecord dxJointForcevelocity::TYPE = dMakeJointType<dxJointForcevelocity>(dJointTypeForcevelocity);

void dxJointForcevelocity::GetInfo1(dJointInfo1& info) {
	info.m = 1;
	// Only an infinite force limit makes the row unbounded, which nub counts.
	info.nub = force_limit == dInfinite ? 1 : 0;
}

void dxJointForcevelocity::GetInfo2(dJointInfo2& info) {
	const dReal speed = dLength3(velocity);
	// {3, 0, 4} gives speed 5 and direction {0.6, 0, 0.8}. Below 1e-5 the vector isn't normalised,
	// which avoids a division by zero.
	const dReal scale = speed > 1e-5f ? 1 / speed : 1;
	const dVector3 direction = {velocity[0] * scale, velocity[1] * scale, velocity[2] * scale, 0};
	info.SetRow(info.J1l, 0, direction);
	info.c[0] = speed;
	info.SetBounds(0, -force_limit, force_limit);
	info.cfm[0] = cfm;
}

i32 dxJointForcevelocity::Rebind(dxBody* body, i32 mode) {
	if (mode == 0)
		return HoldBody(body);
	ReplaceBody(mode, body);
	return -1;
}

void dxJointForcevelocity::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(velocity, 1);
}

dxJoint* dJointCreateForcevelocity(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointForcevelocity>(world, group);
}

void dJointSetForcevelocityVector(dxJoint* joint, const dReal* vector) {
	dCopy4(dJointCast<dxJointForcevelocity>(joint)->velocity, vector);
}

} // namespace physics
