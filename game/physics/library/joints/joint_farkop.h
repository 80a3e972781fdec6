// Tow-bar joint: pulls a point of its first body to a line of the world, along which it stays free.
#pragma once

#include "game/physics/library/joints/joint_point.h"

namespace physics {

struct dxJointFarkop : dxJointPoint {
	static const dxJointTypeRecord TYPE;

	// The target is a point of the line, and these are the two directions at right angles to it.
	dVector4 side_a = {1, 0, 0, 0};
	dVector4 side_b = {0, 0, 1, 0};

	explicit dxJointFarkop(bool registered) : dxJointPoint(registered, TYPE) {}
	explicit dxJointFarkop(dForLoading) : dxJointFarkop(true) {}

	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointFarkop"; }
};

dxJoint* dJointCreateFarkop(dxWorld* world, dxJointGroup* group);

// Works like that of the point joint.
void dJointSetFarkopAnchor(dxJoint* joint, const dReal* point, i32 steps = 0);
void dJointSetFarkopAnchorAndTarget(dxJoint* joint, const dReal* point);
void dJointSetFarkopAxis(dxJoint* joint, const dReal* axis);

} // namespace physics
