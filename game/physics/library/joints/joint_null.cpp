/*
 * Creates a joint whose GetInfo1 asks for no rows, so a request to fill rows is reported as an
 * error.
 */
#include "game/physics/library/joints/joint_null.h"

#include "game/physics/library/error.h"

namespace physics {

const dxJointTypeRecord dxJointNull::TYPE = dMakeJointType<dxJointNull>(dJointTypeNull);

void dxJointNull::GetInfo2(dJointInfo2&) {
	dDebug(0, "this should never get called");
}

dxJoint* dJointCreateNull(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointNull>(world, group);
}

} // namespace physics
