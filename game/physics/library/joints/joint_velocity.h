// Velocity joint: keeps its first body upright and drives its movement in one of several ways. Moves the bodies of
// walking creatures.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

// Modes 3, 4, 6 and 7 leave the vertical movement free.
enum dVelocityMode : u32 {
	// Only holds the orientation.
	dVelocityNone = 0,
	// To speed3 along the target vector.
	dVelocityAlongVector = 1,
	// To the target point, by distance.
	dVelocityToPoint = 2,
	// To speed1 along dir1 and speed2 along dir2.
	dVelocityTwoDirections = 3,
	// To the target point at speed3, over the ground.
	dVelocityToPointAtSpeed = 4,
	// The same in three dimensions.
	dVelocityToPointInSpace = 5,
	// To the target point by distance, over the ground.
	dVelocityToPointOnGround = 6,
	// To speed1 along dir1, while dir2 pulls back to the line through the target point.
	dVelocityAlongLine = 7,
};

struct dxJointVelocity : dxJoint {
	static const dxJointTypeRecord TYPE;
	static constexpr u32 ACTIVE = 0x10000;

	// The low half holds a dVelocityMode.
	u32 mode = ACTIVE | dVelocityTwoDirections;
	dReal speed1 = 0, speed2 = 0, speed3 = 0;
	// Conjugate of the orientation to keep; all zero, the joint only stops rotation.
	dQuaternion ref_q = {};
	dVector4 dir1 = {};
	dVector4 dir2 = {};
	dVector4 target = {};

	explicit dxJointVelocity(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointVelocity(dForLoading) : dxJointVelocity(true) {}

	void Init() { flags &= ~dJOINT_MARKSBODIES; }
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointVelocity"; }

private:
	i32 ModeRows() const;
	void FillModeRows(dJointInfo2& info) const;
};

dxJoint* dJointCreateVelocity(dxWorld* world, dxJointGroup* group);

// Keeps the first body's present orientation, and starts mode 3 with an ERP of 1.
void dJointVelocitySetTargetFromBody(dxJoint* joint);
void dJointSetVelocityTargets(dxJoint* joint, const dReal* vector1, dReal s1, const dReal* vector2, dReal s2);
void dJointSetVelocityDirection(dxJoint* joint, const dReal* direction, dReal s, const dReal* point);
// Forgets all vectors and speeds.
void dJointResetVelocity(dxJoint* joint);
void dJointSetVelocityTarget(dxJoint* joint, const dReal* vector, dReal s);
void dJointSetVelocityTargetAlt(dxJoint* joint, const dReal* vector, dReal s);
void dJointSetVelocityMode(dxJoint* joint, u32 mode);
void dJointSetVelocityActive(dxJoint* joint, i32 on);
void dJointSetVelocityERP(dxJoint* joint, dReal erp);

} // namespace physics
