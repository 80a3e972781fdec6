// Point joint: pulls a point of its first body to a point of the world, with limited force.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointPoint : dxJoint {
	static const dxJointTypeRecord TYPE;

	// The anchor in the body's frame, and in the world.
	dVector4 anchor = {};
	dVector4 target = {};
	// The target gets there by equal steps, the last of which is the world's step with this number.
	dVector4 pace = {};
	u32 arrival_step = 0;

	explicit dxJointPoint(bool registered, const dxJointTypeRecord& type = TYPE) : dxJoint(type, registered) {}
	explicit dxJointPoint(dForLoading) : dxJointPoint(true) {}

	void MoveTarget(const dReal* point, i32 steps);
	void GetTarget(dVector4& now) const; // in the present step
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxJointPoint"; }
};

dxJoint* dJointCreatePoint(dxWorld* world, dxJointGroup* group);

// Moves the target within that many steps; the pulled point of the body stays the same.
void dJointSetPointAnchor(dxJoint* joint, const dReal* point, i32 steps = 0);
// The body is pulled at the place that now is at this point. The joint must be attached.
void dJointSetPointAnchorAndTarget(dxJoint* joint, const dReal* point);

} // namespace physics
