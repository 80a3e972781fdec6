/*
 * Keeps the poses of a joint's bodies, so that a joint can correct its frames when a body is
 * replaced.
 */
#include "game/physics/library/joints/joint_pose.h"

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/state/state_stream.h"

namespace physics {

void dxTempPosR::Serialize(dxSerializeContext& context) {
	context.Vector(pos1, 1);
	context.Vector(pos2, 1);
	context.Quaternion(q1, 1);
	context.Quaternion(q2, 1);
}

void dJointStorePose(dxJoint* joint) {
	// The record exists after every call, even for a held joint.
	if (!joint->pose)
		joint->pose = new dxTempPosR;
	// The poses stored first must survive until the replacement ends.
	if (joint->IsHeld())
		return;
	const dxBody* body1 = joint->node[0].body;
	const dxBody* body2 = joint->node[1].body;
	if (body1) {
		dCopy4(joint->pose->pos1, body1->pos);
		dCopy4(joint->pose->q1, body1->q);
	}
	if (body2) {
		dCopy4(joint->pose->pos2, body2->pos);
		dCopy4(joint->pose->q2, body2->q);
	}
}

} // namespace physics
