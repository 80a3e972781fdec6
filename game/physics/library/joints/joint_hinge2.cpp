/*
 * Implements a wheel joint with four fixed rows, three for the anchors and one for the angle
 * between the axes, plus up to two for steering and wheel motor. The axis setters record the angle
 * to keep and the direction that counts as steering angle 0. In each step GetInfo1 tests the
 * steering stops and counts rows, and GetInfo2 must then write exactly that many. The row along
 * the steering axis has its own softness, which makes the suspension.
 */
#include "game/physics/library/joints/joint_hinge2.h"

#include <cmath>
#include <initializer_list>

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/world.h"

namespace physics {

const dxJointTypeRecord dxJointHinge2::TYPE = dMakeJointType<dxJointHinge2>(dJointTypeHinge2);

void dxJointHinge2::Init() {
	limot1.Init(world);
	limot2.Init(world);
	// The suspension starts as stiff as the world's other constraints until its parameters are
	// set.
	susp_erp = world->global_erp;
	susp_cfm = world->global_cfm;
}

void dxJointHinge2::GlobalAxes(dReal* ax1, dReal* ax2) const {
	dVectorToWorld(node[0].body, axis1, ax1);
	dVectorToWorld(node[1].body, axis2, ax2);
}

dReal dxJointHinge2::SteeringAngle() const {
	if (!node[0].body)
		return 0;
	dVector3 seen;
	dVectorToWorld(node[1].body, axis2, seen);
	dVectorToBody(node[0].body, seen, seen);
	// Both references are perpendicular to axis 1, so the part of axis 2 along it doesn't matter.
	// If the first body turns by 0.3 about axis 1 and the second stays, axis 2 is seen at -0.3,
	// and the minus sign makes that 0.3.
	return -std::atan2(dDot3(angle_ref2, seen), dDot3(angle_ref1, seen));
}

void dxJointHinge2::StoreAxisAngle() {
	dVector3 ax1, ax2, across;
	GlobalAxes(ax1, ax2);
	dCross3(across, ax1, ax2);
	// For unit axes the length of the cross product is the sine and the dot product the cosine.
	// Perpendicular axes give s0 = 1 and c0 = 0.
	s0 = dLength3(across);
	c0 = dDot3(ax1, ax2);
}

void dxJointHinge2::ResetAngle() {
	if (!node[0].body)
		return;
	dVector3 ax1, ax2, quarter = {};
	GlobalAxes(ax1, ax2);
	dCross3(quarter, ax1, ax2);
	// While the two axes are equal, there is no angle to measure.
	if (dLengthSquared3(quarter) == 0)
		return;
	// Removes the part of axis 2 along axis 1 and normalises the rest. With ax1 = {0, 0, 1} and
	// ax2 = {0.6, 0, 0.8}, along is 0.8, ax2 becomes {1, 0, 0} and quarter {0, 1, 0}.
	const dReal along = dDot3(ax1, ax2);
	for (i32 i = 0; i < 3; i++)
		ax2[i] -= along * ax1[i];
	dNormalize3(ax2);
	dCross3(quarter, ax1, ax2);
	dVectorToBody(node[0].body, ax2, angle_ref1);
	dVectorToBody(node[0].body, quarter, angle_ref2);
}

void dxJointHinge2::GetInfo1(dJointInfo1& info) {
	info.nub = 4;
	info.m = 4;
	limot1.limit = 0;
	if (limot1.HasRotationalStops())
		limot1.TestRotationalLimit(SteeringAngle());
	// The wheel turns without stops.
	limot2.limit = 0;
	// These conditions must agree with those by which AddLimot decides to write a row. A steering
	// stop and a running wheel motor together make m = 6.
	info.m += (limot1.limit || limot1.fmax > 0) + (limot2.fmax > 0);
}

void dxJointHinge2::GetInfo2(dJointInfo2& info) {
	dVector3 ax1, ax2, across;
	GlobalAxes(ax1, ax2);
	dCross3(across, ax1, ax2);
	// The sine has to be taken before across is normalised, as its length would be 1 afterwards.
	const dReal sine = dLength3(across), cosine = dDot3(ax1, ax2);
	dNormalize3(across);

	// The suspension gives way along the steering axis.
	setBall2(this, info, anchor1, anchor2, ax1, susp_erp);
	// setBall2 puts the steering axis into row 0, so the other two directions stay stiff.
	info.cfm[0] = susp_cfm;

	// Keeps the angle between the axes.
	info.SetRow(info.J1a, 3, across);
	if (node[1].body)
		info.SetRow(info.J2a, 3, -dLoad3(across));
	// This is the sine of the present angle minus the kept one. With 90 degrees kept and 80
	// present it is 0 * 0.985 - 1 * 0.174 = -0.174; a negative speed about across opens the angle
	// again.
	info.c[3] = info.fps * info.erp * (c0 * sine - s0 * cosine);

	// AddLimot returns the number of rows it wrote, so the wheel's row is 5 with a steering row
	// and 4 without.
	const i32 row = 4 + limot1.AddLimot(this, info, 4, ax1, true);
	limot2.AddLimot(this, info, row, ax2, true);
}

i32 dxJointHinge2::Rebind(dxBody* body, i32 mode) {
	const i32 side = mode == 0 ? HoldBody(body) : mode;
	if (side <= 0)
		return side;
	// Holding a body turns its side's vectors into world coordinates, and binding a new one turns
	// them into that body's frame. The conversions work in place.
	auto pointConversion = mode == 0 ? dPointToWorld : dPointToBody;
	auto vectorConversion = mode == 0 ? dVectorToWorld : dVectorToBody;
	if (side == 1) {
		pointConversion(body, anchor1, anchor1);
		// The angle references live in the first body's frame and must move together with axis1,
		// or the steering angle would jump.
		for (dReal* vector : {axis1, angle_ref1, angle_ref2})
			vectorConversion(body, vector, vector);
	} else {
		pointConversion(body, anchor2, anchor2);
		vectorConversion(body, axis2, axis2);
	}
	if (mode == 0)
		return side;
	ReplaceBody(side, body);
	return -1;
}

void dxJointHinge2::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(anchor1, 1);
	context.Vector(anchor2, 1);
	context.Vector(axis1, 1);
	context.Vector(axis2, 1);
	context.Float(c0, 1);
	context.Float(s0, 1);
	context.Vector(angle_ref1, 1);
	context.Vector(angle_ref2, 1);
	limot1.Serialize(context);
	limot2.Serialize(context);
	context.Float(susp_erp, 1);
	context.Float(susp_cfm, 1);
}

dxJoint* dJointCreateHinge2(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointHinge2>(world, group);
}

void dJointSetHinge2Anchor(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	setAnchors(hinge, x, y, z, hinge->anchor1, hinge->anchor2);
	// Moving the anchor also makes the present steering direction angle 0.
	hinge->ResetAngle();
}

void dJointSetHinge2Axis1(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	setAxes(hinge, x, y, z, hinge->axis1, nullptr);
	// Either axis changes the angle between them, so both axis setters store it anew. It is then
	// the angle that row 3 holds.
	hinge->StoreAxisAngle();
	hinge->ResetAngle();
}

void dJointSetHinge2Axis2(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	setAxes(hinge, x, y, z, nullptr, hinge->axis2);
	hinge->StoreAxisAngle();
	hinge->ResetAngle();
}

void dJointSetHinge2Param(dxJoint* joint, i32 parameter, dReal value) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	// The group bit selects the wheel's motor, and the low eight bits say which of its parameters
	// is meant. It is tested first, so the suspension parameters are reached only without it.
	if (parameter & dParamGroup)
		hinge->limot2.Set(parameter & 0xFF, value);
	else if (parameter == dParamSuspensionERP)
		hinge->susp_erp = value;
	else if (parameter == dParamSuspensionCFM)
		hinge->susp_cfm = value;
	else
		hinge->limot1.Set(parameter, value);
}

dReal dJointGetHinge2Param(dxJoint* joint, i32 parameter) {
	const auto* hinge = dJointCast<dxJointHinge2>(joint);
	if (parameter & dParamGroup)
		return hinge->limot2.Get(parameter & 0xFF);
	if (parameter == dParamSuspensionERP)
		return hinge->susp_erp;
	if (parameter == dParamSuspensionCFM)
		return hinge->susp_cfm;
	return hinge->limot1.Get(parameter);
}

void dJointGetHinge2Anchor(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	dGetAnchor(hinge, 0, hinge->anchor1, hinge->anchor2, result);
}

void dJointGetHinge2Anchor2(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	dGetAnchor(hinge, 1, hinge->anchor1, hinge->anchor2, result);
}

void dJointGetHinge2Axis1(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	dVectorToWorld(hinge->node[0].body, hinge->axis1, result);
}

void dJointGetHinge2Axis2(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge2>(joint);
	dVectorToWorld(hinge->node[1].body, hinge->axis2, result);
}

dReal dJointGetHinge2Angle1(dxJoint* joint) {
	return dJointCast<dxJointHinge2>(joint)->SteeringAngle();
}

dReal dJointGetHinge2Angle1Rate(dxJoint* joint) {
	dVector3 axis;
	dJointGetHinge2Axis1(joint, axis);
	return dAngularRate(joint, axis);
}

dReal dJointGetHinge2Angle2Rate(dxJoint* joint) {
	dVector3 axis;
	dJointGetHinge2Axis2(joint, axis);
	// The rate is the first body's turning minus the second's, so a wheel that spins forwards
	// about axis 2 under a still first body gives a negative rate.
	return dAngularRate(joint, axis);
}

} // namespace physics
