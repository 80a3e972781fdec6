// Universal joint: the bodies share a point and may turn about two axes at right angles, one fixed to each body.
#pragma once

#include "game/physics/library/joints/joint_limit_motor.h"

namespace physics {

struct dxJointUniversal : dxJoint {
	static const dxJointTypeRecord TYPE;

	dVector3 anchor1 = {};
	dVector3 anchor2 = {};
	dVector3 axis1 = {1, 0, 0, 0};
	dVector3 axis2 = {0, 1, 0, 0};
	// Orientation of the joint's cross in each body's frame when both angles are 0.
	dQuaternion qrel1 = {};
	dQuaternion qrel2 = {};
	dxJointLimitMotor limot1;
	dxJointLimitMotor limot2;

	explicit dxJointUniversal(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointUniversal(dForLoading) : dxJointUniversal(true) {}

	void Init();
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointUniversal"; }

	// Both angles, without regard to the order in which the bodies were attached.
	void Angles(dReal& angle1, dReal& angle2) const;
	void GlobalAxes(dReal* ax1, dReal* ax2) const;
	void ResetAngles();
};

dxJoint* dJointCreateUniversal(dxWorld* world, dxJointGroup* group);

void dJointSetUniversalAnchor(dxJoint* joint, dReal x, dReal y, dReal z);
// The current pose becomes angle 0 of both axes.
void dJointSetUniversalAxis1(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointSetUniversalAxis2(dxJoint* joint, dReal x, dReal y, dReal z);
void dJointSetUniversalParam(dxJoint* joint, i32 parameter, dReal value);
void dJointGetUniversalAnchor(dxJoint* joint, dReal* result);
void dJointGetUniversalAnchor2(dxJoint* joint, dReal* result);
void dJointGetUniversalAxis1(dxJoint* joint, dReal* result);
void dJointGetUniversalAxis2(dxJoint* joint, dReal* result);
dReal dJointGetUniversalParam(dxJoint* joint, i32 parameter);
dReal dJointGetUniversalAngle1(dxJoint* joint);
dReal dJointGetUniversalAngle2(dxJoint* joint);
dReal dJointGetUniversalAngle1Rate(dxJoint* joint);
dReal dJointGetUniversalAngle2Rate(dxJoint* joint);

// Stops at -low and high.
void dJointSetUniversalLimits1(dxJoint* joint, dReal high, dReal low);
void dJointSetUniversalLimits2(dxJoint* joint, dReal high, dReal low);
// Replace the orientations of the cross at angle 0.
void dJointSetUniversalExtra1(dxJoint* joint, const dReal* q);
void dJointSetUniversalExtra2(dxJoint* joint, const dReal* q);
// Works like that of the hinge. Bits 0 and 1 select the axes.
void dJointUniversalRelaxLimits(dxJoint* joint, u32 flags);

} // namespace physics
