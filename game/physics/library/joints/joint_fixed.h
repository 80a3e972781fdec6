// Fixed joint: the bodies keep the pose that they have to each other.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointFixed : dxJoint {
	static const dxJointTypeRecord TYPE;

	// Relative orientation; with one body the conjugate of its orientation.
	dQuaternion qrel = {};
	// The vector from the second body to the first, in the first body's frame. With only one body, its position in the
	// world.
	dVector3 offset = {};

	explicit dxJointFixed(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointFixed(dForLoading) : dxJointFixed(true) {}

	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointFixed"; }
};

dxJoint* dJointCreateFixed(dxWorld* world, dxJointGroup* group);

// Keeps the current pose.
void dJointSetFixed(dxJoint* joint);
// Keep a given pose of a single body instead. For a motion joint this is the pose to reach.
void dJointSetFixedQuaternionRel(dxJoint* joint, const dReal* q);
void dJointSetFixedOffset(dxJoint* joint, const dReal* offset);

} // namespace physics
