/*
 * Joins two bodies at a point and keeps an axis of one at right angles to an axis of the other,
 * with a stop and motor for each axis. Both angles are read from an imagined cross between the
 * bodies, compared with the orientations that ResetAngles stored in qrel1 and qrel2. GetInfo1
 * tests these angles against the stops and counts the rows, and GetInfo2 fills them, so it must
 * come second. The bodies may be stored in swapped order; the axis and angle functions translate
 * between the caller's order and the stored one.
 */
#include "game/physics/library/joints/joint_universal.h"

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/rotation.h"

namespace physics {

const dxJointTypeRecord dxJointUniversal::TYPE = dMakeJointType<dxJointUniversal>(dJointTypeUniversal);

namespace {

// Orientation of the cross between the bodies: its x axis along ax1, its y axis as close to ax2 as that allows.
void CrossOrientation(const dReal* ax1, const dReal* ax2, dReal* q) {
	// Removes from ax2 its part along ax1, which must have unit length. For ax1 (1, 0, 0) and ax2
	// (0.6, 0.8, 0), along is 0.6 and y becomes (0, 0.8, 0), normalized to (0, 1, 0). Parallel
	// axes would leave no direction for y.
	dVector3 x, y = {}, z;
	dCopy4(x, ax1);
	const dReal along = dDot3(ax1, ax2);
	for (i32 i = 0; i < 3; i++)
		y[i] = ax2[i] - along * ax1[i];
	dNormalize3(y);
	dCross3(z, x, y);
	dMatrix3 R = {};
	// The three directions are the columns of R, whose rows are four values apart.
	for (i32 i = 0; i < 3; i++) {
		R[i * 4] = x[i];
		R[i * 4 + 1] = y[i];
		R[i * 4 + 2] = z[i];
	}
	dQfromR(q, R);
}

// The same, as seen by the body.
void CrossSeenFrom(const dxBody* body, const dReal* cross, dReal* q) {
	if (body)
		dQMultiply1(q, body->q, cross);
	else
		dCopy4(q, cross);
}

} // namespace

void dxJointUniversal::Init() {
	limot1.Init(world);
	limot2.Init(world);
}

void dxJointUniversal::GlobalAxes(dReal* ax1, dReal* ax2) const {
	dVectorToWorld(node[0].body, axis1, ax1);
	dVectorToWorld(node[1].body, axis2, ax2);
}

void dxJointUniversal::Angles(dReal& angle1, dReal& angle2) const {
	// The cross turns with the second body around axis 1, and with the first around axis 2. Its rotation relative to each
	// body therefore gives one angle.
	dVector3 ax1, ax2;
	dQuaternion cross, seen, turned;
	GlobalAxes(ax1, ax2);
	CrossOrientation(ax1, ax2, cross);
	CrossSeenFrom(node[0].body, cross, seen);
	// Multiplying by the inverse of qrel1 leaves only the rotation since angle 0. Right after
	// ResetAngles seen equals qrel1, and the angle is 0.
	dQMultiply2(turned, seen, qrel1);
	angle1 = getHingeAngleFromRelativeQuat(turned, axis1);
	CrossSeenFrom(node[1].body, cross, seen);
	dQMultiply2(turned, seen, qrel2);
	// The cross is seen here from the far end of the joint. The minus sign makes this angle run
	// from the first body to the second, like the other.
	angle2 = -getHingeAngleFromRelativeQuat(turned, axis2);
}

void dxJointUniversal::ResetAngles() {
	if (!node[0].body)
		return;
	// Both references are taken from one pose, so setting either axis restarts both angles. The
	// later of the two axis calls decides the final references.
	dVector3 ax1, ax2;
	dQuaternion cross;
	GlobalAxes(ax1, ax2);
	CrossOrientation(ax1, ax2, cross);
	CrossSeenFrom(node[0].body, cross, qrel1);
	CrossSeenFrom(node[1].body, cross, qrel2);
}

void dxJointUniversal::GetInfo1(dJointInfo1& info) {
	info.nub = 4;
	info.m = 4;
	// Cleared first, because an axis without stops isn't tested below and would keep an old
	// result.
	limot1.limit = limot2.limit = 0;
	if (limot1.HasRotationalStops() || limot2.HasRotationalStops()) {
		dReal angle1, angle2;
		Angles(angle1, angle2);
		if (limot1.HasRotationalStops())
			limot1.TestRotationalLimit(angle1);
		if (limot2.HasRotationalStops())
			limot2.TestRotationalLimit(angle2);
	}
	// Each axis adds at most one row, even with stop and motor together: one axis at a stop and
	// the other with a motor make 6 rows.
	info.m += (limot1.limit || limot1.fmax > 0) + (limot2.limit || limot2.fmax > 0);
}

void dxJointUniversal::GetInfo2(dJointInfo2& info) {
	setBall(this, info, anchor1, anchor2);

	// Keeps the axes at right angles.
	const dFloat4 ax1 = dToWorld(node[0].body, axis1), ax2 = dToWorld(node[1].body, axis2);
	// Turning the bodies against each other about this direction changes the angle between the
	// axes, so one row is enough to hold it.
	const dFloat4 across = dNormalized(dCross(ax1, ax2));
	info.SetRow(info.J1a, 3, across);
	if (node[1].body)
		info.SetRow(info.J2a, 3, -across);
	// The dot product is 0 at a right angle, and stands for the small error. With fps 60, erp 0.2
	// and a product of 0.1, c is -1.2, which drives the product back to 0.
	info.c[3] = -info.fps * info.erp * dSum(ax1 * ax2);

	dVector3 axes[2];
	dStore4(axes[0], ax1);
	dStore4(axes[1], ax2);
	// The second axis takes the next free row: 5 if the first axis added one, otherwise 4. The
	// total has to match the count from GetInfo1.
	const i32 row = 4 + limot1.AddLimot(this, info, 4, axes[0], true);
	limot2.AddLimot(this, info, row, axes[1], true);
}

void dxJointUniversal::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(anchor1, 1);
	context.Vector(anchor2, 1);
	context.Vector(axis1, 1);
	context.Vector(axis2, 1);
	context.Quaternion(qrel1, 1);
	context.Quaternion(qrel2, 1);
	limot1.Serialize(context);
	limot2.Serialize(context);
}

dxJoint* dJointCreateUniversal(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointUniversal>(world, group);
}

void dJointSetUniversalAnchor(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	setAnchors(universal, x, y, z, universal->anchor1, universal->anchor2);
}

// When the bodies are swapped, the caller's first axis is fixed to the stored second body, and the second axis to the first
// body.

void dJointSetUniversalAxis1(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	if (universal->flags & dJOINT_REVERSE)
		setAxes(universal, x, y, z, nullptr, universal->axis2);
	else
		setAxes(universal, x, y, z, universal->axis1, nullptr);
	// This uses both axes, so it must follow the change of the axis.
	universal->ResetAngles();
}

void dJointSetUniversalAxis2(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	if (universal->flags & dJOINT_REVERSE)
		setAxes(universal, x, y, z, universal->axis1, nullptr);
	else
		setAxes(universal, x, y, z, nullptr, universal->axis2);
	universal->ResetAngles();
}

void dJointGetUniversalAnchor(dxJoint* joint, dReal* result) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	dGetAnchor(universal, 0, universal->anchor1, universal->anchor2, result);
}

void dJointGetUniversalAnchor2(dxJoint* joint, dReal* result) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	dGetAnchor(universal, 1, universal->anchor1, universal->anchor2, result);
}

void dJointGetUniversalAxis1(dxJoint* joint, dReal* result) {
	dVector3 ax1, ax2;
	dJointCast<dxJointUniversal>(joint)->GlobalAxes(ax1, ax2);
	// The same swap as in the setters, so the caller gets back the axis it set.
	dCopy4(result, joint->flags & dJOINT_REVERSE ? ax2 : ax1);
}

void dJointGetUniversalAxis2(dxJoint* joint, dReal* result) {
	dVector3 ax1, ax2;
	dJointCast<dxJointUniversal>(joint)->GlobalAxes(ax1, ax2);
	dCopy4(result, joint->flags & dJOINT_REVERSE ? ax1 : ax2);
}

void dJointSetUniversalParam(dxJoint* joint, i32 parameter, dReal value) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	// The group bit picks the axis and is masked off, since Set knows only the plain parameter.
	dxJointLimitMotor& limot = parameter & dParamGroup ? universal->limot2 : universal->limot1;
	limot.Set(parameter & 0xFF, value);
}

dReal dJointGetUniversalParam(dxJoint* joint, i32 parameter) {
	const auto* universal = dJointCast<dxJointUniversal>(joint);
	const dxJointLimitMotor& limot = parameter & dParamGroup ? universal->limot2 : universal->limot1;
	return limot.Get(parameter & 0xFF);
}

dReal dJointGetUniversalAngle1(dxJoint* joint) {
	const auto* universal = dJointCast<dxJointUniversal>(joint);
	if (!universal->node[0].body)
		return 0;
	dReal angle1, angle2;
	universal->Angles(angle1, angle2);
	// With swapped bodies the caller's first axis is the stored second one, and the direction of
	// turning is reversed. Stored angles of 0.3 and -0.5 are then reported as 0.5 and -0.3.
	return joint->flags & dJOINT_REVERSE ? -angle2 : angle1;
}

dReal dJointGetUniversalAngle2(dxJoint* joint) {
	const auto* universal = dJointCast<dxJointUniversal>(joint);
	if (!universal->node[0].body)
		return 0;
	dReal angle1, angle2;
	universal->Angles(angle1, angle2);
	return joint->flags & dJOINT_REVERSE ? -angle1 : angle2;
}

dReal dJointGetUniversalAngle1Rate(dxJoint* joint) {
	dVector3 axis;
	dJointGetUniversalAxis1(joint, axis);
	const dReal rate = dAngularRate(joint, axis);
	// The axis is already the caller's, so only the sign is left to correct, to agree with the
	// angle.
	return joint->flags & dJOINT_REVERSE ? -rate : rate;
}

dReal dJointGetUniversalAngle2Rate(dxJoint* joint) {
	dVector3 axis;
	dJointGetUniversalAxis2(joint, axis);
	const dReal rate = dAngularRate(joint, axis);
	return joint->flags & dJOINT_REVERSE ? -rate : rate;
}

namespace {

void SetLimits(dxJointLimitMotor& limot, dReal high, dReal low) {
	// The low limit is given as a distance below 0: high 0.5 and low 0.25 allow -0.25 to 0.5.
	limot.Set(dParamLoStop, -low);
	limot.Set(dParamHiStop, high);
}

} // namespace

void dJointSetUniversalLimits1(dxJoint* joint, dReal high, dReal low) {
	SetLimits(dJointCast<dxJointUniversal>(joint)->limot1, high, low);
}

void dJointSetUniversalLimits2(dxJoint* joint, dReal high, dReal low) {
	SetLimits(dJointCast<dxJointUniversal>(joint)->limot2, high, low);
}

void dJointSetUniversalExtra1(dxJoint* joint, const dReal* q) {
	// The axis setters overwrite both references through ResetAngles, so replacements must come
	// after them.
	dCopy4(dJointCast<dxJointUniversal>(joint)->qrel1, q);
}

void dJointSetUniversalExtra2(dxJoint* joint, const dReal* q) {
	dCopy4(dJointCast<dxJointUniversal>(joint)->qrel2, q);
}

void dJointUniversalRelaxLimits(dxJoint* joint, u32 flags) {
	auto* universal = dJointCast<dxJointUniversal>(joint);
	if (!universal->node[0].body)
		return;
	dReal angle1, angle2;
	universal->Angles(angle1, angle2);
	// An axis without stops has nothing to relax. Flags of 3 treat both axes, with angles measured
	// once from the same pose.
	if ((flags & 1) && universal->limot1.HasRotationalStops())
		universal->limot1.RelaxTo(angle1);
	if ((flags & 2) && universal->limot2.HasRotationalStops())
		universal->limot2.RelaxTo(angle2);
}

} // namespace physics
