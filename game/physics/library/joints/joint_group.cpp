/*
 * Creates, empties and destroys groups whose joints lie one after the other in a stack. Emptying
 * first collects the joints from the bottom up, then takes them down from the newest, and releases
 * the memory last.
 */
#include "game/physics/library/joints/joint_group.h"

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

namespace physics {

dxJointGroup* dJointGroupCreate(i32) {
	return new dxJointGroup;
}

void dJointGroupEmpty(dxJointGroup* group) {
	// The stack can only be walked from its bottom.
	dxJoint** joints = dTempAllocArray<dxJoint*>(group->num);
	dxJoint* joint = static_cast<dxJoint*>(group->stack.rewind());
	for (i32 i = 0; i < group->num; i++) {
		joints[i] = joint;
		// The size in the type record must match what was allocated, or the walk loses the next
		// joint.
		joint = static_cast<dxJoint*>(group->stack.next(static_cast<i32>(joint->type->size)));
	}
	for (i32 i = group->num - 1; i >= 0; i--) {
		if (joints[i]->world) {
			removeJointReferencesFromAttachedBodies(joints[i]);
			joints[i]->Unlink();
			joints[i]->world->nj--;
		}
		// The stack owns the memory, so only the destructor runs here.
		joints[i]->~dxJoint();
	}
	group->num = 0;
	group->stack.freeAll();
}

void dJointGroupDestroy(dxJointGroup* group) {
	dJointGroupEmpty(group);
	delete group;
}

} // namespace physics
