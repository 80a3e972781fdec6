/*
 * Lets two bodies slide along one axis while their relative orientation stays fixed. GetInfo1
 * measures the position, notes in limot which stop is reached and counts the rows; GetInfo2 then
 * fills three rows for rotation, two for movement across the axis and, if needed, one for the stop
 * or motor. It must follow GetInfo1, whose result AddLimot uses. dJointSetSliderAxis records the
 * reference pose that all of this is measured against.
 */
#include "game/physics/library/joints/joint_slider.h"

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/rotation.h"

namespace physics {

const dxJointTypeRecord dxJointSlider::TYPE = dMakeJointType<dxJointSlider>(dJointTypeSlider);

dReal dxJointSlider::Position() const {
	if (!node[0].body)
		return 0;
	dVector3 axis, zero, moved = {};
	dVectorToWorld(node[0].body, axis1, axis);
	dPointToWorld(node[1].body, offset, zero);
	// Only the part along the axis counts: with the axis along x, zero at (2, 0, 0) and the body
	// at (5, 1, 0), the position is 3.
	for (i32 i = 0; i < 3; i++)
		moved[i] = node[0].body->pos[i] - zero[i];
	return dDot3(axis, moved);
}

void dxJointSlider::GetInfo1(dJointInfo1& info) {
	info.nub = 5;
	info.m = limot.fmax > 0 ? 6 : 5;
	// A stop reached in an earlier step must not linger, so this is cleared before the early
	// return. Stops in the wrong order count as none.
	limot.limit = 0;
	if ((limot.lostop <= -dInfinite && limot.histop >= dInfinite) || limot.lostop > limot.histop)
		return;
	const dReal position = Position();
	if (position <= limot.lostop) {
		limot.limit = 1;
		// The error is negative below the low stop and positive above the high one: a stop at -1
		// and a position of -1.2 give -0.2.
		limot.limit_err = position - limot.lostop;
	} else if (position >= limot.histop) {
		limot.limit = 2;
		limot.limit_err = position - limot.histop;
	}
	if (limot.limit)
		info.m = 6;
}

void dxJointSlider::GetInfo2(dJointInfo2& info) {
	const dxBody* body1 = node[0].body;
	const dxBody* body2 = node[1].body;
	setFixedOrientation(this, info, qrel, 0);

	// No movement across the axis. Both bodies turn alike, so half of the lever belongs to each.
	dVector3 axis, p, q, between = {}, error;
	dVectorToWorld(body1, axis1, axis);
	dPlaneSpace(axis, p, q);
	dPointToWorld(body2, offset, error);
	// The error points from the first body to where the axis passes, so a positive factor in c
	// pulls the body back. Without a second body the lever stays zero and only J1l is filled.
	for (i32 i = 0; i < 3; i++) {
		error[i] -= body1->pos[i];
		if (body2)
			between[i] = 0.5f * (body2->pos[i] - body1->pos[i]);
	}
	const dReal k = info.fps * info.erp;
	const dReal* directions[2] = {p, q};
	for (i32 i = 0; i < 2; i++) {
		info.SetRow(info.J1l, 3 + i, directions[i]);
		if (body2) {
			dVector3 torque;
			dCross3(torque, between, directions[i]);
			info.SetRow(info.J2l, 3 + i, -dLoad3(directions[i]));
			info.SetRow(info.J1a, 3 + i, torque);
			info.SetRow(info.J2a, 3 + i, torque);
		}
		info.c[3 + i] = k * dDot3(directions[i], error);
	}
	// Row 5 exists only if GetInfo1 set m to 6 for an active stop or motor.
	limot.AddLimot(this, info, 5, axis, false);
}

void dxJointSlider::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(axis1, 1);
	context.Quaternion(qrel, 1);
	context.Vector(offset, 1);
	limot.Serialize(context);
}

dxJoint* dJointCreateSlider(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointSlider>(world, group);
}

void dJointSetSliderAxis(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* slider = dJointCast<dxJointSlider>(joint);
	const dxBody* body1 = slider->node[0].body;
	const dxBody* body2 = slider->node[1].body;
	if (!body1)
		return;
	setAxes(slider, x, y, z, slider->axis1, nullptr);
	// The orientation and the offset are taken from the same pose, so the bodies must be attached
	// and in place before this call.
	dRelativeOrientation(body1, body2, slider->qrel);
	dPointToBody(body2, body1->pos, slider->offset);
}

void dJointSetSliderParam(dxJoint* joint, i32 parameter, dReal value) {
	dJointCast<dxJointSlider>(joint)->limot.Set(parameter, value);
}

void dJointGetSliderAxis(dxJoint* joint, dReal* result) {
	auto* slider = dJointCast<dxJointSlider>(joint);
	dVectorToWorld(slider->node[0].body, slider->axis1, result);
}

dReal dJointGetSliderParam(dxJoint* joint, i32 parameter) {
	return dJointCast<dxJointSlider>(joint)->limot.Get(parameter);
}

dReal dJointGetSliderPosition(dxJoint* joint) {
	return dJointCast<dxJointSlider>(joint)->Position();
}

dReal dJointGetSliderPositionRate(dxJoint* joint) {
	dVector3 axis;
	dJointGetSliderAxis(joint, axis);
	return dLinearRate(joint, axis);
}

void dJointSetSliderExtra(dxJoint* joint, const dReal* q) {
	// dJointSetSliderAxis overwrites qrel, so a replacement has to come after it.
	dCopy4(dJointCast<dxJointSlider>(joint)->qrel, q);
}

} // namespace physics
