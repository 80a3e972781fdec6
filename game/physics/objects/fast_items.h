// Grenades, weapons and other small things may be so fast that a step takes them through a wall, which they would only
// have touched between two steps.
#pragma once

#include "engine/types.h"

namespace physics {
struct dxBody;
struct dxGeom;
} // namespace physics

// While a step begins: remembers where the body is, if it is that fast.
void WatchFastItem(physics::dxBody* body, physics::dxGeom* geom, f32 step);
// Runs after each step. An item that has passed through a wall is moved back in front of it, and touches it at its previous
// speed.
void BringBackFastItems();
