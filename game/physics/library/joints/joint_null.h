// A joint that constrains nothing, but counts as a connection between its bodies.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointNull : dxJoint {
	static const dxJointTypeRecord TYPE;

	explicit dxJointNull(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointNull(dForLoading) : dxJointNull(true) {}

	void GetInfo1(dJointInfo1&) {}
	void GetInfo2(dJointInfo2& info);
	const char* GetName() const override { return "dxJointNull"; }
};

dxJoint* dJointCreateNull(dxWorld* world, dxJointGroup* group);

} // namespace physics
