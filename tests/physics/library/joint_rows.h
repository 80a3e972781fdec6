// The rows that a joint would give to a stepper.
#pragma once

#include "game/physics/library/step/step_rows.h"

struct JointRows : physics::dJointRows {
	physics::dJointInfo1 info;

	explicit JointRows(physics::dxJoint* joint, float stepsPerSecond = 100) {
		joint->type->getInfo1(joint, info);
		if (info.m > 0)
			Fill(joint->world, joint, info, stepsPerSecond);
	}
};
