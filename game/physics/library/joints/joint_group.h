// Joints that are made and destroyed together, such as the contacts of one step.
#pragma once

#include "game/physics/library/obstack.h"

namespace physics {

struct dxJointGroup : dxSerializable {
	// The number of joints in the group. They are stored one after the other in the stack.
	i32 num = 0;
	dObStack stack{false};

	dxJointGroup() : dxSerializable(true) {}
	explicit dxJointGroup(dForLoading) : dxSerializable(true) {}

	const char* GetName() const override { return "dxJointGroup"; }
	dObjectType GetType() const override { return dTypeJointGroup; }
};

// The size is ignored: groups grow.
dxJointGroup* dJointGroupCreate(i32 size);
// Destroys all joints of the group, the newest first. The game isn't told.
void dJointGroupEmpty(dxJointGroup* group);
void dJointGroupDestroy(dxJointGroup* group);

} // namespace physics
