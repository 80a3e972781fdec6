/*
 * Pulls an anchor on the first body toward a world point that may itself glide to a new place.
 * MoveTarget stores the end point and the pace, and GetInfo2 asks GetTarget for the point that
 * holds in the present step, then limits the force of the three rows.
 */
#include "game/physics/library/joints/joint_point.h"

#include <algorithm>

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/world.h"

namespace physics {

const dxJointTypeRecord dxJointPoint::TYPE = dMakeJointType<dxJointPoint>(dJointTypePoint);

void dxJointPoint::MoveTarget(const dReal* point, i32 steps) {
	// The pace needs the old target, so it comes before the copy. From 0 to 8 in 4 steps it is 2,
	// and GetTarget gives 0 now, then 2, 4, 6 and 8.
	for (i32 i = 0; i < 3; i++)
		pace[i] = (point[i] - target[i]) / dReal(std::max(steps, 1));
	arrival_step = world->step_count + u32(steps);
	dCopy4(target, point);
}

void dxJointPoint::GetTarget(dVector4& now) const {
	// The signed difference stays right when the step counter wraps, and arrival leaves 0.
	const dReal left = dReal(std::max(i32(arrival_step - world->step_count), 0));
	for (i32 i = 0; i < 3; i++)
		now[i] = target[i] - left * pace[i];
}

void dxJointPoint::GetInfo1(dJointInfo1& info) {
	info.m = 3;
}

void dxJointPoint::GetInfo2(dJointInfo2& info) {
	dVector4 now = {};
	GetTarget(now);
	dPullToPoint(info, node[0].body, anchor, now);
	for (i32 i = 0; i < 3; i++) {
		info.SetBounds(i, -force_limit, force_limit);
		info.cfm[i] = cfm;
	}
}

void dxJointPoint::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Vector(anchor, 1);
	context.Vector(target, 1);
}

dxJoint* dJointCreatePoint(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointPoint>(world, group);
}

void dJointSetPointAnchor(dxJoint* joint, const dReal* point, i32 steps) {
	dJointCast<dxJointPoint>(joint)->MoveTarget(point, steps);
}

void dJointSetPointAnchorAndTarget(dxJoint* joint, const dReal* point) {
	auto* pull = dJointCast<dxJointPoint>(joint);
	dPointToBody(pull->node[0].body, point, pull->anchor);
	dCopy4(pull->target, point);
}

} // namespace physics
