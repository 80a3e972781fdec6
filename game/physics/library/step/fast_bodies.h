// The bodies of the fast stepper, four at a time.
#pragma once

#include "game/physics/library/step/lanes.h"

namespace physics {

// Fills the records of the bodies, with their velocities after the forces on them have acted for the time.
void dStartBodies(dxBody* const* bodies, i32 count, dMovingBody* moving, dBodyInertia* inertia, dReal time);

// Turns four bodies by their angular velocities, like dxStepBody for bodies without a finite rotation. When there are
// fewer, one of them may be repeated.
void dTurnBodies(dxBody* const* four, dReal time);

} // namespace physics
