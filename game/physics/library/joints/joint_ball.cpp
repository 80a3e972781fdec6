/*
 * Holds two bodies together at one point and leaves them free to turn. Each body's anchor is kept
 * in its own frame, so the stored values stay the same while the bodies move, and setBall fills
 * three rows from the two anchors.
 */
#include "game/physics/library/joints/joint_ball.h"

#include "game/physics/library/joints/joint_frames.h"

namespace physics {

const dxJointTypeRecord dxJointBall::TYPE = dMakeJointType<dxJointBall>(dJointTypeBall);

void dxJointBall::GetInfo1(dJointInfo1& info) {
	// One row for each direction of space, all of them without force bounds.
	info.m = 3;
	info.nub = 3;
}

void dxJointBall::GetInfo2(dJointInfo2& info) {
	setBall(this, info, anchor1, anchor2);
}

i32 dxJointBall::Rebind(dxBody* body, i32 mode) {
	if (mode == 0) {
		const i32 side = HoldBody(body);
		if (side > 0) {
			dReal* anchor = side == 1 ? anchor1 : anchor2;
			// While the body is being exchanged its anchor waits in world coordinates, converted
			// in place. The second call brings the same point into the new body's frame, so the
			// joint stays where it was.
			dPointToWorld(body, anchor, anchor);
		}
		return side;
	}
	dReal* anchor = mode == 1 ? anchor1 : anchor2;
	dPointToBody(body, anchor, anchor);
	ReplaceBody(mode, body);
	return -1;
}

void dxJointBall::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(anchor1, 1);
	context.Vector(anchor2, 1);
}

dxJoint* dJointCreateBall(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointBall>(world, group);
}

void dJointSetBallAnchor(dxJoint* joint, dReal x, dReal y, dReal z) {
	auto* ball = dJointCast<dxJointBall>(joint);
	// One world point yields both anchors, so the joint starts without a gap between them.
	setAnchors(ball, x, y, z, ball->anchor1, ball->anchor2);
}

void dJointGetBallAnchor(dxJoint* joint, dReal* result) {
	auto* ball = dJointCast<dxJointBall>(joint);
	dGetAnchor(ball, 0, ball->anchor1, ball->anchor2, result);
}

void dJointGetBallAnchor2(dxJoint* joint, dReal* result) {
	auto* ball = dJointCast<dxJointBall>(joint);
	// The index 1 asks for the other anchor. The two points differ by as much as the bodies have
	// drifted apart.
	dGetAnchor(ball, 1, ball->anchor1, ball->anchor2, result);
}

} // namespace physics
