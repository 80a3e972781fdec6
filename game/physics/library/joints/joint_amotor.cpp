/*
 * Drives or limits the turning of two bodies about up to three axes, with solver rows for the axes
 * that are at a limit or under power. Each axis is kept in the frame that rel names and is brought
 * to world space when needed. In a step, GetInfo1 refreshes the Euler angles and counts the rows,
 * then GetInfo2 fills them, so both must find the same axes and motors. In user mode the angles
 * are the caller's; in Euler mode they are measured against two reference vectors, which are taken
 * anew when an axis, the mode or a body is replaced.
 */
#include "game/physics/library/joints/joint_amotor.h"

#include <algorithm>
#include <cmath>

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/rotation.h"

namespace physics {

const dxJointTypeRecord dxJointAMotor::TYPE = dMakeJointType<dxJointAMotor>(dJointTypeAMotor);

void dxJointAMotor::Init() {
	for (dxJointLimitMotor& motor : limot)
		motor.Init(world);
}

void dxJointAMotor::ComputeGlobalAxes(dVector3 ax[3]) const {
	if (mode == dAMotorEuler) {
		const dFloat4 first = dToWorld(node[0].body, axis[0]), last = dToWorld(node[1].body, axis[2]);
		dStore4(ax[0], first);
		// The middle axis is at right angles to both outer ones: with first along x and last along
		// z it is y. The product is shorter than 1 when the outer axes are not at right angles to
		// each other, hence the normalizing.
		dStore4(ax[1], dNormalized(dCross(last, first)));
		dStore4(ax[2], last);
		return;
	}
	for (i32 i = 0; i < num; i++)
		dVectorToWorld(rel[i] == 0 ? nullptr : node[rel[i] - 1].body, axis[i], ax[i]);
}

void dxJointAMotor::ComputeEulerAngles(const dVector3 ax[3]) {
	// Each angle is measured in the plane at right angles to its axis: how far a direction has turned from the one
	// that stands for 0 towards the one a quarter turn on.
	auto measure = [](const dReal* direction, const dReal* zero, const dReal* normal) {
		dVector3 quarter;
		dCross3(quarter, normal, zero);
		// Answers lie between -pi and pi, with the sign turned: a direction a positive quarter
		// turn about the normal away from zero gives -pi/2.
		return -std::atan2(dDot3(direction, quarter), dDot3(direction, zero));
	};
	dVector3 ref1, ref2, quarter;
	dVectorToWorld(node[0].body, reference1, ref1);
	dVectorToWorld(node[1].body, reference2, ref2);
	angle[0] = measure(ax[2], ref1, ax[0]);
	dCross3(quarter, ax[0], ax[1]);
	// Angle 1 needs no stored reference, as it is 0 when axes 0 and 2 are at right angles. With
	// ax[0] along x and ax[2] tilted 30 degrees from z towards x, quarter is z and the angle is
	// -30 degrees.
	angle[1] = -std::atan2(dDot3(ax[2], ax[0]), dDot3(ax[2], quarter));
	dCross3(quarter, ax[1], ax[2]);
	angle[2] = -std::atan2(dDot3(ref2, ax[1]), dDot3(ref2, quarter));
}

// Makes the present pose the zero of angles 0 and 2 by storing where each outer axis now lies in
// the other body's frame. Angle 1 is not affected.
void dxJointAMotor::SetEulerReferenceVectors() {
	if (!node[0].body)
		return;
	dVector3 global;
	dVectorToWorld(node[1].body, axis[2], global);
	dVectorToBody(node[0].body, global, reference1);
	dVectorToWorld(node[0].body, axis[0], global);
	dVectorToBody(node[1].body, global, reference2);
}

// fixedTo must be 0 to 2, since it picks the node. The caller's vector may have another length
// than 1, and the angles and rows count on unit axes.
void dxJointAMotor::StoreAxis(i32 index, i32 fixedTo, const dReal* global) {
	rel[index] = fixedTo;
	dVectorToBody(fixedTo == 0 ? nullptr : node[fixedTo - 1].body, global, axis[index]);
	dNormalize3(axis[index]);
}

void dxJointAMotor::GetInfo1(dJointInfo1& info) {
	if (mode == dAMotorEuler) {
		dVector3 ax[3];
		ComputeGlobalAxes(ax);
		ComputeEulerAngles(ax);
	}
	// The limit test stands first in the condition so that it also runs for axes whose motor has
	// power. An axis that is both limited and powered still counts once.
	for (i32 i = 0; i < num; i++)
		if (limot[i].TestRotationalLimit(angle[i]) || limot[i].fmax > 0)
			info.m++;
}

void dxJointAMotor::GetInfo2(dJointInfo2& info) {
	dVector3 ax[3];
	ComputeGlobalAxes(ax);
	if (mode == dAMotorEuler) {
		// The bodies' own axes also move with the other angles; these directions change one angle alone.
		const dFloat4 first = dLoad4(ax[0]), middle = dLoad4(ax[1]), last = dLoad4(ax[2]);
		// The middle axis is at right angles to both others, so these products of unit vectors
		// have length 1 themselves.
		dStore4(ax[0], dCross(middle, last));
		dStore4(ax[2], dCross(first, middle));
	}
	i32 row = 0;
	// AddLimot's answer moves the next axis on to the first free row, so axes without a row leave
	// no gap.
	for (i32 i = 0; i < num; i++)
		row += limot[i].AddLimot(this, info, row, ax[i], true);
}

// Exchanges a body in two calls. Mode 0 turns the axes fixed to the old body into world
// directions, in place, and answers its side; a later call with that side as the mode turns them
// into the new body's frame. Between the two, those axes must not be read as body vectors.
i32 dxJointAMotor::Rebind(dxBody* body, i32 rebindMode) {
	const i32 side = rebindMode == 0 ? HoldBody(body) : rebindMode;
	if (side <= 0)
		return side;
	auto convert = rebindMode == 0 ? dVectorToWorld : dVectorToBody;
	if (mode == dAMotorEuler) {
		dReal* own = side == 1 ? axis[0] : axis[2];
		convert(body, own, own);
	} else {
		for (i32 i = 0; i < 3; i++)
			if (rel[i] == side)
				convert(body, axis[i], axis[i]);
	}
	if (rebindMode == 0)
		return side;
	ReplaceBody(side, body);
	// The references need both bodies, so they wait until neither side is held any more. The pose
	// at that moment becomes the new zero.
	if (mode == dAMotorEuler && !IsHeld())
		SetEulerReferenceVectors();
	return -1;
}

void dxJointAMotor::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Int(num, 1);
	context.Int(mode, 1);
	for (i32& body : rel)
		context.Int(body, 1);
	for (dVector3& vector : axis)
		context.Vector(vector, 1);
	for (dxJointLimitMotor& motor : limot)
		motor.Serialize(context);
	for (dReal& value : angle)
		context.Float(value, 1);
	context.Vector(reference1, 1);
	context.Vector(reference2, 1);
}

void dxJointAMotor::LinkLoaded(dxSerializeContext& context) {
	dxJoint::LinkLoaded(context);
	// num bounds the loops over arrays of three, and rel - 1 indexes the two nodes, so loaded
	// values are checked before a step uses them.
	const bool axesExist = num >= 0 && num <= 3;
	if (!axesExist || std::any_of(rel, rel + 3, [](i32 body) { return body < 0 || body > 2; }))
		context.Error("An angular motor has %d axes, fixed to %d, %d, %d", num, rel[0], rel[1], rel[2]);
}

dxJoint* dJointCreateAMotor(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointAMotor>(world, group);
}

namespace {

i32 AxisIndex(i32 index) {
	return std::clamp(index, 0, 2);
}

// The caller's first body is the stored second one when the bodies were swapped.
i32 StoredBody(const dxJoint* joint, i32 rel) {
	// World stays 0, while 1 becomes 3 - 1 = 2 and 2 becomes 1. The exchange undoes itself, so it
	// serves both the setter and the getter.
	return rel != 0 && (joint->flags & dJOINT_REVERSE) ? 3 - rel : rel;
}

} // namespace

void dJointSetAMotorNumAxes(dxJoint* joint, i32 num) {
	auto* motor = dJointCast<dxJointAMotor>(joint);
	motor->num = motor->mode == dAMotorEuler ? 3 : std::clamp(num, 0, 3);
}

void dJointSetAMotorAxis(dxJoint* joint, i32 index, i32 rel, dReal x, dReal y, dReal z) {
	auto* motor = dJointCast<dxJointAMotor>(joint);
	index = AxisIndex(index);
	const dVector3 global = {x, y, z, 0};
	// Euler mode overrides the caller's rel for the outer axes, because the angles count on axis 0
	// turning with the first stored body and axis 2 with the second.
	if (motor->mode == dAMotorEuler && index != 1)
		rel = index == 0 ? 1 : 2;
	else
		rel = StoredBody(joint, std::clamp(rel, 0, 2));
	motor->StoreAxis(index, rel, global);
	if (motor->mode == dAMotorEuler)
		motor->SetEulerReferenceVectors();
}

void dJointSetAMotorAngle(dxJoint* joint, i32 index, dReal angle) {
	auto* motor = dJointCast<dxJointAMotor>(joint);
	// In Euler mode a value set here would be overwritten by the next GetInfo1, so it is ignored.
	if (motor->mode == dAMotorUser)
		motor->angle[AxisIndex(index)] = angle;
}

void dJointSetAMotorParam(dxJoint* joint, i32 parameter, dReal value) {
	// The axis sits above the low eight bits of the parameter: 0x102 is parameter 2 of axis 1.
	dJointCast<dxJointAMotor>(joint)->limot[AxisIndex(parameter >> 8)].Set(parameter & 0xFF, value);
}

void dJointSetAMotorMode(dxJoint* joint, i32 mode) {
	auto* motor = dJointCast<dxJointAMotor>(joint);
	if (mode == dAMotorEuler && motor->mode != dAMotorEuler) {
		// The caller may have fixed both axes to one body. They stay where they are now, each with the body that the
		// angles need it on.
		for (i32 index : {0, 2}) {
			dVector3 global;
			// The world direction is read through the old rel, which StoreAxis then replaces.
			dJointGetAMotorAxis(joint, index, global);
			motor->StoreAxis(index, index == 0 ? 1 : 2, global);
		}
	}
	motor->mode = mode;
	if (mode == dAMotorEuler) {
		motor->num = 3;
		motor->SetEulerReferenceVectors();
	}
}

i32 dJointGetAMotorNumAxes(dxJoint* joint) {
	return dJointCast<dxJointAMotor>(joint)->num;
}

void dJointGetAMotorAxis(dxJoint* joint, i32 index, dReal* result) {
	const auto* motor = dJointCast<dxJointAMotor>(joint);
	index = AxisIndex(index);
	const i32 rel = motor->rel[index];
	dVectorToWorld(rel == 0 ? nullptr : motor->node[rel - 1].body, motor->axis[index], result);
}

i32 dJointGetAMotorAxisRel(dxJoint* joint, i32 index) {
	return StoredBody(joint, dJointCast<dxJointAMotor>(joint)->rel[AxisIndex(index)]);
}

dReal dJointGetAMotorAngle(dxJoint* joint, i32 index) {
	// In Euler mode this is the angle of the last computation, by GetInfo1 or
	// dJointAMotorRelaxLimits, and not that of the present pose.
	return dJointCast<dxJointAMotor>(joint)->angle[AxisIndex(index)];
}

dReal dJointGetAMotorAngleRate(dxJoint* joint, i32 index) {
	dVector3 axis;
	dJointGetAMotorAxis(joint, index, axis);
	return dAngularRate(joint, axis);
}

dReal dJointGetAMotorParam(dxJoint* joint, i32 parameter) {
	return dJointCast<dxJointAMotor>(joint)->limot[AxisIndex(parameter >> 8)].Get(parameter & 0xFF);
}

i32 dJointGetAMotorMode(dxJoint* joint) {
	return dJointCast<dxJointAMotor>(joint)->mode;
}

void dJointAMotorRelaxLimits(dxJoint* joint, u32 flags) {
	auto* motor = dJointCast<dxJointAMotor>(joint);
	if (motor->mode != dAMotorEuler)
		return;
	dVector3 ax[3];
	// The bodies may have moved since the angles were last computed, so they are measured again
	// before the limits are fitted to them.
	motor->ComputeGlobalAxes(ax);
	motor->ComputeEulerAngles(ax);
	// Flags of 5 relax axes 0 and 2.
	for (i32 i = 0; i < 3; i++)
		if (flags & (1u << i))
			motor->limot[i].RelaxTo(motor->angle[i]);
}

} // namespace physics
