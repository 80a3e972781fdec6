// Slider: the bodies move along one axis and don't turn against each other.
#pragma once

#include "game/physics/library/joints/joint_limit_motor.h"

namespace physics {

struct dxJointSlider : dxJoint {
	static const dxJointTypeRecord TYPE;

	dVector3 axis1 = {1, 0, 0, 0};
	dQuaternion qrel = {};
	// The place of the first body at position 0, in the second body's frame.
	dVector3 offset = {};
	dxJointLimitMotor limot;

	explicit dxJointSlider(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointSlider(dForLoading) : dxJointSlider(true) {}

	void Init() { limot.Init(world); }
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointSlider"; }

	dReal Position() const;
};

dxJoint* dJointCreateSlider(dxWorld* world, dxJointGroup* group);

// The current pose becomes position 0.
void dJointSetSliderAxis(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointSetSliderParam(dxJoint* joint, i32 parameter, dReal value);
void dJointGetSliderAxis(dxJoint* joint, dReal* result);
dReal dJointGetSliderParam(dxJoint* joint, i32 parameter);
dReal dJointGetSliderPosition(dxJoint* joint);
dReal dJointGetSliderPositionRate(dxJoint* joint);
// Replaces the relative orientation that the bodies keep.
void dJointSetSliderExtra(dxJoint* joint, const dReal* q);

} // namespace physics
