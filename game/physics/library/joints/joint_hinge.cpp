/*
 * Implements a hinge with five fixed rows, three for the shared point and two for the shared axis,
 * and an optional sixth for a stop or motor. GetInfo1 must run before GetInfo2 in a step, because
 * it measures the angle and leaves the stop's state in limot, from which GetInfo2 fills the sixth
 * row. Anchors and axes are kept in the frames of their bodies, and the angle is measured against
 * qrel. Rebind moves all of these to another body without changing the joint's place in the world.
 */
#include "game/physics/library/joints/joint_hinge.h"

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/joints/joint_pose.h"
#include "game/physics/library/rotation.h"

namespace physics {

const dxJointTypeRecord dxJointHinge::TYPE = dMakeJointType<dxJointHinge>(dJointTypeHinge);

dReal dxJointHinge::Angle() const {
	return node[0].body ? getHingeAngle(node[0].body, node[1].body, axis1, qrel) : 0;
}

void dxJointHinge::GetInfo1(dJointInfo1& info) {
	info.nub = 5;
	info.m = limot.fmax > 0 ? 6 : 5;
	// Cleared first because the test below is skipped when there are no stops. A limit left from
	// an earlier step would make AddLimot write a sixth row that m doesn't count.
	limot.limit = 0;
	if (limot.HasRotationalStops() && limot.TestRotationalLimit(Angle()))
		info.m = 6;
}

void dxJointHinge::GetInfo2(dJointInfo2& info) {
	setBall(this, info, anchor1, anchor2);

	// Prevents rotation around the two directions perpendicular to the axis, except for what brings the axes together.
	const dFloat4 ax1 = dToWorld(node[0].body, axis1), ax2 = dToWorld(node[1].body, axis2);
	// The cross product is the turn that brings axis 1 onto axis 2, with the sine of the angle
	// between them as its length: 0.1 rad apart gives about 0.0998. Only its parts along p and q
	// are used, so turning about the hinge stays free.
	const dFloat4 error = dCross(ax1, ax2) * (info.fps * info.erp);
	dVector3 axis, p, q;
	dStore4(axis, ax1);
	dPlaneSpace(axis, p, q);
	const dReal* directions[2] = {p, q};
	for (i32 i = 0; i < 2; i++) {
		info.SetRow(info.J1a, 3 + i, directions[i]);
		if (node[1].body)
			info.SetRow(info.J2a, 3 + i, -dLoad3(directions[i]));
		info.c[3 + i] = dSum(error * dLoad3(directions[i]));
	}
	limot.AddLimot(this, info, 5, axis, true);
}

i32 dxJointHinge::Rebind(dxBody* body, i32 mode) {
	if (mode == 0) {
		// The pose must be stored before the body is let go, since the last part of this method
		// needs the old orientations.
		dJointStorePose(this);
		const i32 side = HoldBody(body);
		if (side > 0) {
			dReal* anchor = side == 1 ? anchor1 : anchor2;
			dReal* axis = side == 1 ? axis1 : axis2;
			// While its body is held, the side's anchor and axis are in world coordinates. The
			// later call with mode 1 or 2 converts them to the new body's frame.
			dPointToWorld(body, anchor, anchor);
			dVectorToWorld(body, axis, axis);
		}
		return side;
	}
	dReal* anchor = mode == 1 ? anchor1 : anchor2;
	dReal* axis = mode == 1 ? axis1 : axis2;
	dPointToBody(body, anchor, anchor);
	dVectorToBody(body, axis, axis);
	ReplaceBody(mode, body);
	// qrel involves both bodies, so it can only be converted once neither side is held any more.
	if (IsHeld())
		return -1;
	// The angle that the old bodies had is the one that the new bodies have now.
	dQuaternion turned, fromOld;
	// The new qrel is conjugate(new q1) * old q1 * qrel * conjugate(old q2) * new q2. The turn
	// away from angle 0 thereby stays the same in the world.
	dQMultiply0(turned, pose->q1, qrel);
	dQMultiply1(fromOld, node[0].body->q, turned);
	if (node[1].body) {
		dQMultiply2(turned, fromOld, pose->q2);
		dQMultiply0(qrel, turned, node[1].body->q);
	} else {
		dCopy4(qrel, fromOld);
	}
	return -1;
}

void dxJointHinge::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(anchor1, 1);
	context.Vector(anchor2, 1);
	context.Vector(axis1, 1);
	context.Vector(axis2, 1);
	context.Quaternion(qrel, 1);
	limot.Serialize(context);
}

dxJoint* dJointCreateHinge(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointHinge>(world, group);
}

void dJointSetHingeAnchor(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	setAnchors(hinge, x, y, z, hinge->anchor1, hinge->anchor2);
}

void dJointSetHingeAxis(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	setAxes(hinge, x, y, z, hinge->axis1, hinge->axis2);
	// Taking qrel from the present pose makes Angle() return 0 now.
	if (hinge->node[0].body)
		dRelativeOrientation(hinge->node[0].body, hinge->node[1].body, hinge->qrel);
}

void dJointSetHingeParam(dxJoint* joint, i32 parameter, dReal value) {
	dJointCast<dxJointHinge>(joint)->limot.Set(parameter, value);
}

void dJointGetHingeAnchor(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	dGetAnchor(hinge, 0, hinge->anchor1, hinge->anchor2, result);
}

void dJointGetHingeAnchor2(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	dGetAnchor(hinge, 1, hinge->anchor1, hinge->anchor2, result);
}

void dJointGetHingeAxis(dxJoint* joint, dReal* result) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	dVectorToWorld(hinge->node[0].body, hinge->axis1, result);
}

dReal dJointGetHingeParam(dxJoint* joint, i32 parameter) {
	return dJointCast<dxJointHinge>(joint)->limot.Get(parameter);
}

dReal dJointGetHingeAngle(dxJoint* joint) {
	const dReal angle = dJointCast<dxJointHinge>(joint)->Angle();
	// Angle() follows the internal order of the bodies. The sign is turned for callers who
	// attached them the other way round; the stops are tested against the unturned angle.
	return joint->flags & dJOINT_REVERSE ? -angle : angle;
}

dReal dJointGetHingeAngleRate(dxJoint* joint) {
	dVector3 axis;
	dJointGetHingeAxis(joint, axis);
	const dReal rate = dAngularRate(joint, axis);
	return joint->flags & dJOINT_REVERSE ? -rate : rate;
}

void dJointSetHingeLimits(dxJoint* joint, dReal high, dReal low) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	// The lower stop is given as an amount: high 1 and low 0.5 allow -0.5 to 1.
	hinge->limot.Set(dParamLoStop, -low);
	hinge->limot.Set(dParamHiStop, high);
}

void dJointSetHingeExtra(dxJoint* joint, const dReal* q) {
	// dJointSetHingeAxis overwrites qrel too, so a call to this function has to come after it.
	dCopy4(dJointCast<dxJointHinge>(joint)->qrel, q);
}

void dJointHingeRelaxLimits(dxJoint* joint, u32 flags) {
	auto* hinge = dJointCast<dxJointHinge>(joint);
	if ((flags & 1) && hinge->limot.HasRotationalStops())
		hinge->limot.RelaxTo(hinge->Angle());
}

} // namespace physics
