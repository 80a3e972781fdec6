// Tow-bar joint: pulls a point of its first body to a line of the world, along which it stays free.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointFarkop : dxJoint {
	static const dxJointTypeRecord TYPE;

	dVector4 anchor = {};
	// A point of the line, and the two directions at right angles to it.
	dVector4 target = {};
	dVector4 side_a = {1, 0, 0, 0};
	dVector4 side_b = {0, 0, 1, 0};

	explicit dxJointFarkop(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointFarkop(dForLoading) : dxJointFarkop(true) {}

	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointFarkop"; }
};

dxJoint* dJointCreateFarkop(dxWorld* world, dxJointGroup* group);

// Works like that of the point joint.
void dJointSetFarkopAnchor(dxJoint* joint, const dReal* point);
void dJointSetFarkopAnchorAndTarget(dxJoint* joint, const dReal* point);
void dJointSetFarkopAxis(dxJoint* joint, const dReal* axis);

} // namespace physics
