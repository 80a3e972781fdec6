// Ball joint: a point of one body stays at a point of the other.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointBall : dxJoint {
	static const dxJointTypeRecord TYPE;

	// Each in the frame of its body; of the world where there is no second body.
	dVector3 anchor1 = {};
	dVector3 anchor2 = {};

	explicit dxJointBall(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointBall(dForLoading) : dxJointBall(true) {}

	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointBall"; }
};

dxJoint* dJointCreateBall(dxWorld* world, dxJointGroup* group);

// Points are given and answered in world coordinates.
void dJointSetBallAnchor(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointGetBallAnchor(dxJoint* joint, dReal* result);
void dJointGetBallAnchor2(dxJoint* joint, dReal* result);

} // namespace physics
