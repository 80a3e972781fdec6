// Hinge: the bodies share a point and an axis.
#pragma once

#include "game/physics/library/joints/joint_limit_motor.h"

namespace physics {

struct dxJointHinge : dxJoint {
	static const dxJointTypeRecord TYPE;

	dVector3 anchor1 = {};
	dVector3 anchor2 = {};
	dVector3 axis1 = {1, 0, 0, 0};
	dVector3 axis2 = {1, 0, 0, 0};
	// Relative orientation at angle 0.
	dQuaternion qrel = {};
	dxJointLimitMotor limot;

	explicit dxJointHinge(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointHinge(dForLoading) : dxJointHinge(true) {}

	void Init() { limot.Init(world); }
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointHinge"; }

	// Doesn't depend on the order in which the bodies were attached.
	dReal Angle() const;
};

dxJoint* dJointCreateHinge(dxWorld* world, dxJointGroup* group);

void dJointSetHingeAnchor(dxJoint* joint, dReal x, dReal y, dReal z);
// The current pose becomes angle 0.
void dJointSetHingeAxis(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointSetHingeParam(dxJoint* joint, i32 parameter, dReal value);
void dJointGetHingeAnchor(dxJoint* joint, dReal* result);
void dJointGetHingeAnchor2(dxJoint* joint, dReal* result);
void dJointGetHingeAxis(dxJoint* joint, dReal* result);
dReal dJointGetHingeParam(dxJoint* joint, i32 parameter);
dReal dJointGetHingeAngle(dxJoint* joint);
dReal dJointGetHingeAngleRate(dxJoint* joint);

// Stops at -low and high.
void dJointSetHingeLimits(dxJoint* joint, dReal high, dReal low);
// Replaces the relative orientation at angle 0.
void dJointSetHingeExtra(dxJoint* joint, const dReal* q);
// Gives the joint room up to its present angle when that is beyond a stop. Bit 0 of the flags selects the axis.
void dJointHingeRelaxLimits(dxJoint* joint, u32 flags);

} // namespace physics
