/*
 * Locks a body to another, or to the world, in both place and orientation with six rows. What
 * offset and qrel mean depends on whether there is a second body, so setting, solving and
 * rebinding each treat the two cases apart. Rebinding carries the present error over to the new
 * bodies, so that an exchange causes no jerk.
 */
#include "game/physics/library/joints/joint_fixed.h"

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/joints/joint_motion.h"
#include "game/physics/library/joints/joint_pose.h"
#include "game/physics/library/rotation.h"

namespace physics {

const dxJointTypeRecord dxJointFixed::TYPE = dMakeJointType<dxJointFixed>(dJointTypeFixed);

void dxJointFixed::GetInfo1(dJointInfo1& info) {
	info.m = 6;
	info.nub = 6;
}

void dxJointFixed::GetInfo2(dJointInfo2& info) {
	const dxBody* body1 = node[0].body;
	const dxBody* body2 = node[1].body;
	setFixedOrientation(this, info, qrel, 3);
	info.SetUnitRows(info.J1l, 0);
	const dReal k = info.fps * info.erp;
	if (!body2) {
		// Without a second body, offset is the world position where the first body belongs.
		for (i32 i = 0; i < 3; i++)
			info.c[i] = k * (offset[i] - body1->pos[i]);
		return;
	}
	dVector3 lever;
	dVectorToWorld(body1, offset, lever);
	info.SetUnitRows(info.J2l, 0, -1);
	// These rows are the product of lever and the first body's spin. They make the point at
	// body1's position minus lever, where the second body's centre belongs, move along with that
	// centre.
	info.SetRow(info.J1a, 0, dFloat4{0, -lever[2], lever[1], 0});
	info.SetRow(info.J1a, 1, dFloat4{lever[2], 0, -lever[0], 0});
	info.SetRow(info.J1a, 2, dFloat4{-lever[1], lever[0], 0, 0});
	// With body1 at x = 3, body2 at 1 and a lever of 2 the error is 0. If body2 slips to 1.5, it
	// is 1.5 - 3 + 2 = 0.5.
	for (i32 i = 0; i < 3; i++)
		info.c[i] = k * (body2->pos[i] - body1->pos[i] + lever[i]);
}

i32 dxJointFixed::Rebind(dxBody* body, i32 mode) {
	if (mode == 0) {
		// The pose of both old bodies must be kept before either is let go, since the second call
		// works from it.
		dJointStorePose(this);
		return HoldBody(body);
	}
	ReplaceBody(mode, body);
	// With the other side still held, the sums below lack a body; the call that fills the last
	// side does them for both.
	if (IsHeld())
		return -1;
	const dxBody* body1 = node[0].body;
	const dxBody* body2 = node[1].body;
	dQuaternion a, b;
	dMatrix3 oldR;
	dRfromQ(oldR, pose->q1);
	if (!body2) {
		// The old body's way to its place is the new body's too.
		dQMultiply0(a, qrel, pose->q1);
		// Keeps the product of qrel and the first body's orientation as it was, and with it the
		// remaining turn.
		dQMultiply2(qrel, a, body1->q);
		dVector3 missing = {}, seen, way;
		for (i32 i = 0; i < 3; i++)
			missing[i] = offset[i] - pose->pos1[i];
		// The missing way goes into the old body's frame and out through the new one's: a body 1
		// short along its own x axis stays 1 short along the new x axis.
		dMultiply1_331(seen, oldR, missing);
		dMultiply0_331(way, body1->R, seen);
		for (i32 i = 0; i < 3; i++)
			offset[i] = body1->pos[i] + way[i];
		return -1;
	}
	// The place where the old second body should have been, moved along with the second body.
	dVector3 lever, place = {};
	dMultiply0_331(lever, oldR, offset);
	// With the old bodies at 5 and 2 and a lever of 3, the place is 2. A new second body at 2.5
	// moves it to 2.5, so the error stays 0.
	for (i32 i = 0; i < 3; i++)
		place[i] = pose->pos1[i] - lever[i] + (body2->pos[i] - pose->pos2[i]);
	for (i32 i = 0; i < 3; i++)
		place[i] = body1->pos[i] - place[i];
	dVectorToBody(body1, place, offset);
	dQMultiply0(a, pose->q1, qrel);
	// b must be finished before a is used again for the second body's change of orientation.
	dQMultiply1(b, body1->q, a);
	dQMultiply1(a, pose->q2, body2->q);
	dQMultiply0(qrel, b, a);
	return -1;
}

void dxJointFixed::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Quaternion(qrel, 1);
	context.Vector(offset, 1);
}

dxJoint* dJointCreateFixed(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointFixed>(world, group);
}

void dJointSetFixed(dxJoint* joint) {
	auto* fixed = dJointCast<dxJointFixed>(joint);
	const dxBody* body1 = fixed->node[0].body;
	const dxBody* body2 = fixed->node[1].body;
	// The joint must be attached first; without a first body nothing is stored.
	if (!body1)
		return;
	dRelativeOrientation(body1, body2, fixed->qrel);
	dVector3 between = {};
	for (i32 i = 0; i < 3; i++)
		between[i] = body1->pos[i] - (body2 ? body2->pos[i] : 0);
	// With a second body this is the way from it to the first, in the first one's frame. Without
	// one it is the first body's world position.
	dVectorToBody(body2 ? body1 : nullptr, between, fixed->offset);
}

void dJointSetFixedQuaternionRel(dxJoint* joint, const dReal* q) {
	dReal* kept =
		joint->type == &dxJointMotion::TYPE ? static_cast<dxJointMotion*>(joint)->target_q : dJointCast<dxJointFixed>(joint)->qrel;
	// Stores the conjugate, which for a unit quaternion is the opposite rotation. A motion joint
	// takes the same call and keeps the value as its target.
	dSet4(kept, q[0], -q[1], -q[2], -q[3]);
}

void dJointSetFixedOffset(dxJoint* joint, const dReal* offset) {
	// The vector is stored unconverted, so for a fixed joint it must already be in the frame that
	// offset uses: the first body's, or the world's without a second body.
	dCopy4(joint->type == &dxJointMotion::TYPE ? static_cast<dxJointMotion*>(joint)->target_pos : dJointCast<dxJointFixed>(joint)->offset,
	       offset);
}

} // namespace physics
