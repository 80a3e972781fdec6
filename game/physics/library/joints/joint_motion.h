// Motion joint: drives its first body to a pose, with limited force. Lets a body follow an animation.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointMotion : dxJoint {
	static const dxJointTypeRecord TYPE;

	enum Mode : u32 {
		LINEAR_UNBOUNDED = 0x1,
		ANGULAR_UNBOUNDED = 0x2,
	};

	// Conjugate of the orientation to reach; all zero, the joint only stops rotation.
	dQuaternion target_q = {};
	dVector4 target_pos = {};
	// The rotation from the body to the frame that follows the target. It isn't the identity after a body was replaced.
	dQuaternion offset_q = {1, 0, 0, 0};
	dVector4 offset_pos = {};
	dReal ang_erp = 0;
	dReal ang_cfm = 0;
	dReal ang_force_limit = dInfinite;
	dReal cfm2 = 0;
	u32 mode = 0;
	// Until this step of the world, less a part of one, the way is shared out evenly.
	u32 arrival_step = 0;
	dReal early = 0;
	u32 speed_step = 0; // in which the speeds were chosen
	dVector3 speed = {};
	dVector3 turn_speed = {};

	explicit dxJointMotion(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointMotion(dForLoading) : dxJointMotion(true) {}

	void Init();
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void ChooseSpeed(dReal rate, dReal turnRate);
	i32 Rebind(dxBody* body, i32 mode);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointMotion"; }
};

dxJoint* dJointCreateMotion(dxWorld* world, dxJointGroup* group);

// The first body's present pose becomes the target.
void dJointMotionSetTargetFromBody(dxJoint* joint);
// How many steps the body has for the way to its target. Without this it hurries, and throws off what lies on it.
void dJointMotionSetSteps(dxJoint* joint, dReal steps);
// Force limit, CFM and ERP of the rotation; dJointSetCommonParam sets those of the movement.
void dJointSetMotionParam(dxJoint* joint, i32 parameter, dReal value);

} // namespace physics
