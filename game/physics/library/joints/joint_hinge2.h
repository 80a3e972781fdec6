// Hinge-2: a steered and sprung wheel. Axis 1 is the steering axis of the first body, axis 2 the wheel's own.
#pragma once

#include "game/physics/library/joints/joint_limit_motor.h"

namespace physics {

struct dxJointHinge2 : dxJoint {
	static const dxJointTypeRecord TYPE;

	dVector3 anchor1 = {};
	dVector3 anchor2 = {};
	dVector3 axis1 = {1, 0, 0, 0};
	dVector3 axis2 = {0, 1, 0, 0};
	// Cosine and sine of the angle between the axes that the joint keeps.
	dReal c0 = 0, s0 = 0;
	// In the first body's frame and perpendicular to axis 1: the direction of axis 2 at steering angle 0, and a quarter
	// turn further.
	dVector3 angle_ref1 = {};
	dVector3 angle_ref2 = {};
	dxJointLimitMotor limot1;
	dxJointLimitMotor limot2;
	// Softness along axis 1.
	dReal susp_erp = 0, susp_cfm = 0;

	explicit dxJointHinge2(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointHinge2(dForLoading) : dxJointHinge2(true) {}

	void Init();
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointHinge2"; }

	dReal SteeringAngle() const;
	void GlobalAxes(dReal* ax1, dReal* ax2) const;
	void ResetAngle();
	void StoreAxisAngle();
};

dxJoint* dJointCreateHinge2(dxWorld* world, dxJointGroup* group);

void dJointSetHinge2Anchor(dxJoint* joint, dReal x, dReal y, dReal z);
// The current pose becomes angle 0.
void dJointSetHinge2Axis1(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointSetHinge2Axis2(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointSetHinge2Param(dxJoint* joint, i32 parameter, dReal value);
void dJointGetHinge2Anchor(dxJoint* joint, dReal* result);
void dJointGetHinge2Anchor2(dxJoint* joint, dReal* result);
void dJointGetHinge2Axis1(dxJoint* joint, dReal* result);
void dJointGetHinge2Axis2(dxJoint* joint, dReal* result);
dReal dJointGetHinge2Param(dxJoint* joint, i32 parameter);
dReal dJointGetHinge2Angle1(dxJoint* joint);
dReal dJointGetHinge2Angle1Rate(dxJoint* joint);
dReal dJointGetHinge2Angle2Rate(dxJoint* joint);

} // namespace physics
