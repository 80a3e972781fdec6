// The places of a joint's bodies before one of them was replaced.
#pragma once

#include "game/physics/library/object.h"

namespace physics {

struct dxTempPosR : dxSerializable {
	dVector4 pos1 = {}, pos2 = {};
	dQuaternion q1 = {}, q2 = {};

	dxTempPosR() : dxSerializable(true) {}
	explicit dxTempPosR(dForLoading) : dxSerializable(true) {}

	void Serialize(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxTempPosR"; }
};

// Stores the poses of the joint's bodies, unless one of them is being replaced already.
void dJointStorePose(dxJoint* joint);

} // namespace physics
