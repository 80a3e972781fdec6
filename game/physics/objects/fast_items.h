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
// After each step: who has come through a wall stands before it again, and touches it with the speed that he had.
void BringBackFastItems();
