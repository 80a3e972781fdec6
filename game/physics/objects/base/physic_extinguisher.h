// A bottle under pressure. A shot makes a hole, and the escaping gas pushes the bottle about.
#pragma once

#include "engine/types.h"
#include "game/core/moment.h"

struct PhysicExtinguisher {
	enum State : u32 { ARMED, THRUSTING, SPENT };

	QVec3 point; // where the gas pushes, in metres
	QVec3 force;
	QVec3 localPoint; // the same in the entity's own frame
	QVec3 localDirection;
	TMoment endTime;
	u32 state = ARMED;
	f32 thrust = 40;
	i32 longestTime = 10000; // milliseconds
	i32 shortestTime = 5000;
	i32 explodeChance = 50; // per cent
};
