// Force-velocity joint: drives its first body to a speed in one direction, with limited force.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointForcevelocity : dxJoint {
	static const dxJointTypeRecord TYPE;

	dVector4 velocity = {};

	explicit dxJointForcevelocity(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointForcevelocity(dForLoading) : dxJointForcevelocity(true) {}

	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointForcevelocity"; }
};

dxJoint* dJointCreateForcevelocity(dxWorld* world, dxJointGroup* group);

void dJointSetForcevelocityVector(dxJoint* joint, const dReal* vector);

} // namespace physics
