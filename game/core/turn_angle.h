// An angle that turns smoothly to its target.
#pragma once

#include "engine/types.h"

class CMedia;

enum ETurnDirection : i32 {
	ETD_DOWN, // towards smaller angles
	ETD_UP,
	ETD_NONE
};

// Degrees, from 0 to below 360.
struct TTurnAngle {
	f32 target = 0;
	f32 current = 0;
	f32 speed = 0;    // degrees a second
	f32 velocity = 0; // prefers a way round: -180 to 180, and these two force it; 0 again on arrival

	// Turns for that many seconds at a multiple of its speed, and tells in which direction.
	ETurnDirection Step(f32 seconds, f32 factor);
	// The distance to the target, 0 to 180.
	f32 AngleDelta() const;
	// Keeps the angle within a limit on either side of another one; true when it had to be moved.
	bool ClampAround(f32 angle, f32 limit);
	bool IsValid() const;
	void Archive(CMedia& media);
};
