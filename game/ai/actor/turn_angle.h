// An angle that turns to where it shall be.
#pragma once

#include "engine/types.h"

// Degrees, from 0 to below 360.
struct TTurnAngle {
	f32 target = 0;
	f32 current = 0;
	f32 speed = 0;    // degrees a second
	f32 velocity = 0; // which way round is preferred: -180 to 180
};
