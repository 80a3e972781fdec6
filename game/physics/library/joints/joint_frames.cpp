/*
 * Converts points, vectors and orientations between the frames of a joint's two bodies, and builds
 * the constraint rows that the joint classes share. Conversions accept a null body and then use
 * the world frame. Joint setters store anchors and axes in body frames; each step the row builders
 * turn them back to world axes, measure the remaining error and write a correcting speed of error
 * * fps * erp. The row builders need a first body, since they read its position or orientation
 * directly.
 */
#include "game/physics/library/joints/joint_frames.h"

#include <cmath>

#include "game/physics/library/rotation.h"

namespace physics {

namespace {

constexpr dReal ORIGIN[4] = {};
constexpr dReal NO_ROTATION[4] = {1, 0, 0, 0};

const dReal* PositionOf(const dxBody* body) {
	return body ? body->pos : ORIGIN;
}

// Rows of the matrix that makes (v x a) of any v.
void SetCrossRows(const dJointInfo2& info, dReal* block, dFloat4 a) {
	// Component 3 of a must be 0, because it fills the diagonal. The rows are {0, a2, -a1}, {-a2,
	// 0, a0} and {a1, -a0, 0}.
	const dFloat4 back = -a;
	info.SetRow(block, 0, __builtin_shufflevector(a, back, 3, 2, 5, 7));
	info.SetRow(block, 1, __builtin_shufflevector(back, a, 2, 3, 4, 7));
	info.SetRow(block, 2, __builtin_shufflevector(a, back, 1, 4, 3, 3));
}

} // namespace

void dVectorToWorld(const dxBody* body, const dReal* vector, dReal* out) {
	const dVector3 v = {vector[0], vector[1], vector[2], 0};
	dStore4(out, dToWorld(body, v));
}

void dVectorToBody(const dxBody* body, const dReal* vector, dReal* out) {
	// The result is built in a local because out may be the same array as vector. Multiplying by
	// the transpose of R undoes the rotation.
	dVector3 result = {vector[0], vector[1], vector[2], 0};
	if (body)
		dMultiply1_331(result, body->R, vector);
	dCopy4(out, result);
}

void dPointToWorld(const dxBody* body, const dReal* point, dReal* out) {
	dVectorToWorld(body, point, out);
	for (i32 i = 0; i < 3; i++)
		out[i] += PositionOf(body)[i];
}

void dPointToBody(const dxBody* body, const dReal* point, dReal* out) {
	dVector3 difference = {};
	for (i32 i = 0; i < 3; i++)
		difference[i] = point[i] - PositionOf(body)[i];
	dVectorToBody(body, difference, out);
}

void setAnchors(const dxJoint* joint, dReal x, dReal y, dReal z, dReal* anchor1, dReal* anchor2) {
	// Without a first body there is no frame to store in, so the anchors keep their old values. A
	// missing second body is fine: its anchor is then the world point itself.
	if (!joint->node[0].body)
		return;
	const dVector3 point = {x, y, z, 0};
	dPointToBody(joint->node[0].body, point, anchor1);
	dPointToBody(joint->node[1].body, point, anchor2);
}

void setAxes(const dxJoint* joint, dReal x, dReal y, dReal z, dReal* axis1, dReal* axis2) {
	if (!joint->node[0].body)
		return;
	dVector3 axis = {x, y, z, 0};
	dNormalize3(axis);
	if (axis1)
		dVectorToBody(joint->node[0].body, axis, axis1);
	if (axis2)
		dVectorToBody(joint->node[1].body, axis, axis2);
}

void dGetAnchor(const dxJoint* joint, i32 index, const dReal* anchor1, const dReal* anchor2, dReal* result) {
	// Attaching can swap the bodies, which the flag records. Body and anchor are both picked by
	// the flipped index, so they still belong together.
	if (joint->flags & dJOINT_REVERSE)
		index = 1 - index;
	dPointToWorld(joint->node[index].body, index == 0 ? anchor1 : anchor2, result);
}

void dRelativeOrientation(const dxBody* body1, const dxBody* body2, dReal* qrel) {
	// Gives conjugate(q1) * q2, so without a second body it is just the conjugate of the first
	// orientation.
	dQMultiply1(qrel, body1->q, body2 ? body2->q : NO_ROTATION);
}

dReal getHingeAngle(const dxBody* body1, const dxBody* body2, const dReal* axis, const dReal* qrel) {
	dQuaternion now, turned;
	dRelativeOrientation(body1, body2, now);
	// now * conjugate(qrel) is what was added since qrel was taken; in an unchanged pose it is the
	// identity and the angle is 0.
	dQMultiply2(turned, now, qrel);
	return getHingeAngleFromRelativeQuat(turned, axis);
}

dReal getHingeAngleFromRelativeQuat(const dReal* q, const dReal* axis) {
	// The quaternion holds the cosine of half the angle and, as the length of its vector part, the sine. The vector
	// part points along the axis or against it, which decides the sign.
	const dReal sine = dLength3(q + 1);
	const dReal half = std::atan2(sine, dDot3(q + 1, axis) >= 0 ? q[0] : -q[0]);
	// atan2 gets a sine that isn't negative, so the doubled angle lies in 0 to 2 pi and needs
	// wrapping. With axis x, q = {0.707, -0.707, 0, 0} gives half = 3 pi / 4, angle = 3 pi / 2,
	// wrapped to -pi / 2, and pi / 2 is returned.
	dReal angle = 2 * half;
	if (angle > dPi)
		angle -= 2 * dPi;
	// The relative orientation is that of the second body as seen from the first; the angle is the first body's.
	return -angle;
}

dReal dAngularRate(const dxJoint* joint, const dReal* axis) {
	dReal rate = 0;
	if (joint->node[0].body)
		rate += dDot3(axis, joint->node[0].body->avel);
	if (joint->node[1].body)
		rate -= dDot3(axis, joint->node[1].body->avel);
	return rate;
}

dReal dLinearRate(const dxJoint* joint, const dReal* axis) {
	dReal rate = 0;
	if (joint->node[0].body)
		rate += dDot3(axis, joint->node[0].body->lvel);
	if (joint->node[1].body)
		rate -= dDot3(axis, joint->node[1].body->lvel);
	return rate;
}

static void PullToPoint(const dJointInfo2& info, const dxBody* body, const dReal* anchor, dFloat4 target) {
	const dFloat4 lever = dToWorld(body, anchor);
	info.SetUnitRows(info.J1l, 0);
	SetCrossRows(info, info.J1a, lever);
	// The anchor moves with lvel + avel x lever, which is what the rows above express. The speed
	// asked for closes part of the gap: 0.1 away at fps 50 and erp 0.2 gives 1.
	const dFloat4 c = (target - lever - dLoad3(body->pos)) * (info.fps * info.erp);
	for (i32 i = 0; i < 3; i++)
		info.c[i] = c[i];
}

void dPullToPoint(const dJointInfo2& info, const dxBody* body, const dReal* anchor, const dReal* target) {
	PullToPoint(info, body, anchor, dLoad3(target));
}

void setBall(const dxJoint* joint, const dJointInfo2& info, const dReal* anchor1, const dReal* anchor2) {
	const dxBody* body2 = joint->node[1].body;
	const dFloat4 lever = dToWorld(body2, anchor2);
	// The first body's anchor is pulled to where the second body's anchor is now. The negated rows
	// further down subtract the second body's motion, so the speed is a relative one.
	PullToPoint(info, joint->node[0].body, anchor1, lever + dLoad3(PositionOf(body2)));
	if (!body2)
		return;
	info.SetUnitRows(info.J2l, 0, -1);
	SetCrossRows(info, info.J2a, -lever);
}

void setBall2(const dxJoint* joint, const dJointInfo2& info, const dReal* anchor1, const dReal* anchor2, const dReal* axis, dReal erp1) {
	const dxBody* body1 = joint->node[0].body;
	const dxBody* body2 = joint->node[1].body;
	dVector3 a1, a2, error = {};
	dVectorToWorld(body1, anchor1, a1);
	dVectorToWorld(body2, anchor2, a2);
	for (i32 i = 0; i < 3; i++)
		error[i] = a2[i] + PositionOf(body2)[i] - a1[i] - body1->pos[i];
	// The axis must have unit length, because it becomes the first of three perpendicular
	// directions along which the error is split.
	dVector3 directions[3];
	dCopy4(directions[0], axis);
	dPlaneSpace(axis, directions[1], directions[2]);
	for (i32 i = 0; i < 3; i++) {
		const dReal* direction = directions[i];
		dVector3 torque;
		info.SetRow(info.J1l, i, direction);
		// direction . (avel x a1) equals avel . (a1 x direction), so this cross product is the
		// angular part of the row.
		dCross3(torque, a1, direction);
		info.SetRow(info.J1a, i, torque);
		if (body2) {
			info.SetRow(info.J2l, i, -dLoad3(direction));
			dCross3(torque, a2, direction);
			info.SetRow(info.J2a, i, -dLoad3(torque));
		}
		info.c[i] = info.fps * (i == 0 ? erp1 : info.erp) * dDot3(direction, error);
	}
}

void setFixedOrientation(const dxJoint* joint, const dJointInfo2& info, const dReal* qrel, i32 row) {
	const dxBody* body1 = joint->node[0].body;
	const dxBody* body2 = joint->node[1].body;
	info.SetUnitRows(info.J1a, row);
	if (body2)
		info.SetUnitRows(info.J2a, row, -1);
	dQuaternion now, error;
	dRelativeOrientation(body1, body2, now);
	// The error is expressed in the first body's frame, while the unit rows act on world axes,
	// hence the conversion that follows. A quaternion and its negative are the same rotation; k
	// changes sign with error[0] to take the shorter way.
	dQMultiply2(error, now, qrel);
	dVector3 turn;
	dVectorToWorld(body1, error + 1, turn);
	// Twice the vector part is the angle times the axis, as long as the angle is small.
	const dReal k = info.fps * info.erp * (error[0] < 0 ? -2 : 2);
	for (i32 i = 0; i < 3; i++)
		info.c[row + i] = k * turn[i];
}

void dOrientationError(const dReal* q, const dReal* R, const dReal* target, dReal* error) {
	dQuaternion difference;
	dQMultiply3(difference, q, target);
	// Picks the shorter of the two ways round. The result isn't doubled, so its length is the sine
	// of half the angle.
	if (difference[0] < 0)
		for (i32 i = 1; i < 4; i++)
			difference[i] = -difference[i];
	dMultiply0_331(error, R, difference + 1);
}

} // namespace physics
