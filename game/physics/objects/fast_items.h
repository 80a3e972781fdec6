// Grenades, weapons, limbs and other small things may be so fast that a step takes them through a wall, which they would
// only have touched between two steps.
#pragma once

#include "engine/types.h"

namespace physics {
struct dxBody;
struct dxGeom;
} // namespace physics

// While a step begins: remembers where the body is, if it is that fast.
void WatchFastItem(physics::dxBody* body, physics::dxGeom* geom, f32 step);
// The same for a limb of somebody who falls. A long limb may touch the wall at any angle, so only its middle is kept out.
void WatchFastLimb(physics::dxBody* body, f32 step);
// Runs after each step. An item that has passed through a wall is moved back in front of it, and touches it at its previous
// speed.
void BringBackFastItems();
