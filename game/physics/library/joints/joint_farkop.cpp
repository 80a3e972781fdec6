/*
 * Draws a point of the first body towards a line in the world with two rows, one for each
 * direction across the line. The target handling comes from the point joint, and the line's
 * direction is kept only as the two side vectors.
 */
#include "game/physics/library/joints/joint_farkop.h"

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/rotation.h"

namespace physics {

const dxJointTypeRecord dxJointFarkop::TYPE = dMakeJointType<dxJointFarkop>(dJointTypeFarkop);

void dxJointFarkop::GetInfo1(dJointInfo1& info) {
	info.m = 2;
}

void dxJointFarkop::GetInfo2(dJointInfo2& info) {
	dVector3 towed, way = {};
	dVector4 now = {};
	dPointToWorld(node[0].body, anchor, towed);
	GetTarget(now);
	// The part of this gap that lies along the line drops out, because neither side vector has a
	// share in it.
	for (i32 i = 0; i < 3; i++)
		way[i] = now[i] - towed[i];
	const dReal* sides[2] = {side_a, side_b};
	for (i32 i = 0; i < 2; i++) {
		info.SetRow(info.J1l, i, sides[i]);
		// A gap of 0.1 along a side, with fps 50 and erp 0.2, asks for a speed of 1. The force
		// limit below can keep the body from reaching it.
		info.c[i] = info.fps * info.erp * dDot3(sides[i], way);
		info.SetBounds(i, -force_limit, force_limit);
		info.cfm[i] = cfm;
	}
}

void dxJointFarkop::Serialize(dxSerializeContext& context) {
	dxJointPoint::Serialize(context);
	context.Vector(side_a, 1);
	context.Vector(side_b, 1);
}

dxJoint* dJointCreateFarkop(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointFarkop>(world, group);
}

void dJointSetFarkopAnchor(dxJoint* joint, const dReal* point, i32 steps) {
	dJointCast<dxJointFarkop>(joint)->MoveTarget(point, steps);
}

void dJointSetFarkopAnchorAndTarget(dxJoint* joint, const dReal* point) {
	auto* tow = dJointCast<dxJointFarkop>(joint);
	// Anchor and target come from the same world point, so they coincide at the time of the call.
	dPointToBody(tow->node[0].body, point, tow->anchor);
	dCopy4(tow->target, point);
}

void dJointSetFarkopAxis(dxJoint* joint, const dReal* axis) {
	auto* tow = dJointCast<dxJointFarkop>(joint);
	dVector3 unit, a, b;
	dCopy4(unit, axis);
	// Only the direction counts: (0, 5, 0) gives the same sides as (0, 1, 0). They are world
	// directions and do not turn with the body.
	dNormalize3(unit);
	dPlaneSpace(unit, a, b);
	for (i32 i = 0; i < 3; i++) {
		tow->side_a[i] = a[i];
		tow->side_b[i] = b[i];
	}
}

} // namespace physics
