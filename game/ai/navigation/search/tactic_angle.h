// How well a tactic covers against a direction.
#pragma once

#include "engine/types.h"

// From 100 straight in front of the tactic to 1 at the edge of its angle, and 0 outside. The cosine is that of the angle
// between the tactic's direction and the direction to be covered.
i32 IsInTacticAngle(f32 cosine, u32 tacticFlags);
// The cosine at the edge of its angle. Anything that isn't greater is outside.
f32 GetTacticEdge(u32 tacticFlags);

// The two angles, in degrees, that can be tried out while the game runs: those of common tactics and of the
// ones with animations.
void SetSafeAngleLimit(f32 commonAngle, f32 animatedAngle);
