// Angular motor: turns the bodies against each other about up to three axes, or stops them at given angles.
#pragma once

#include "game/physics/library/joints/joint_limit_motor.h"

namespace physics {

enum dAMotorMode : i32 {
	// The caller sets axes and angles.
	dAMotorUser = 0,
	// Axis 0 belongs to the first body and axis 2 to the second; axis 1 and all angles are computed.
	dAMotorEuler = 1,
};

struct dxJointAMotor : dxJoint {
	static const dxJointTypeRecord TYPE;

	i32 num = 0;
	i32 mode = dAMotorUser;
	// The frame that each axis is fixed to: 0 the world, 1 the first body, 2 the second.
	i32 rel[3] = {};
	dVector3 axis[3] = {};
	dxJointLimitMotor limot[3];
	dReal angle[3] = {};
	// Axis 2 in the first body's frame and axis 0 in the second's, when all Euler angles are 0.
	dVector3 reference1 = {};
	dVector3 reference2 = {};

	explicit dxJointAMotor(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointAMotor(dForLoading) : dxJointAMotor(true) {}

	void Init();
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointAMotor"; }

	void ComputeGlobalAxes(dVector3 ax[3]) const;
	void ComputeEulerAngles(const dVector3 ax[3]);
	void SetEulerReferenceVectors();
	void StoreAxis(i32 index, i32 fixedTo, const dReal* global);
};

dxJoint* dJointCreateAMotor(dxWorld* world, dxJointGroup* group);

// Axes are numbered 0 to 2; a number beyond counts as the nearest.
void dJointSetAMotorNumAxes(dxJoint* joint, i32 num);
void dJointSetAMotorAxis(dxJoint* joint, i32 index, i32 rel, dReal x, dReal y, dReal z);
// Only used in user mode.
void dJointSetAMotorAngle(dxJoint* joint, i32 index, dReal angle);
void dJointSetAMotorParam(dxJoint* joint, i32 parameter, dReal value);
void dJointSetAMotorMode(dxJoint* joint, i32 mode);
i32 dJointGetAMotorNumAxes(dxJoint* joint);
void dJointGetAMotorAxis(dxJoint* joint, i32 index, dReal* result);
i32 dJointGetAMotorAxisRel(dxJoint* joint, i32 index);
dReal dJointGetAMotorAngle(dxJoint* joint, i32 index);
dReal dJointGetAMotorAngleRate(dxJoint* joint, i32 index);
dReal dJointGetAMotorParam(dxJoint* joint, i32 parameter);
i32 dJointGetAMotorMode(dxJoint* joint);

// Works like that of the hinge, in Euler mode. Bits 0 to 2 select the axes.
void dJointAMotorRelaxLimits(dxJoint* joint, u32 flags);

} // namespace physics
