// How a joint entity that follows its model takes a whole body along. Metres.
#pragma once

#include "game/physics/library/common.h"

struct PhysicJointFrame {
	physics::dMatrix3 rotation = {}; // of the body, relative to the joint
	physics::dVector3 position = {};
	physics::dMatrix3 targetRotation = {}; // in the world
	physics::dVector3 targetPosition = {};
};
