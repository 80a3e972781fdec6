// Splits the awake bodies into islands that joints connect, puts idle bodies to sleep and wakes those that a moving
// neighbour reaches.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

// Moves the bodies of one island. Sleeping and frozen bodies at the end of a joint aren't in it: such a joint holds to
// the world.
using dIslandStepper = void(dxWorld* world, dxBody** bodies, i32 nb, dxJoint** joints, i32 nj, dReal step);

void dxProcessIslands(dxWorld* world, dReal step, dIslandStepper* stepper);

// How many sleeping bodies in a row an awake one wakes. One setting for all worlds; below 1 wakes none.
void dWorldSetAutoEnableDepthSF1(dxWorld* world, i32 depth);
i32 dWorldGetAutoEnableDepthSF1(dxWorld* world);

// The index of a body in its island, or -1 when it takes no part. Only valid while a stepper runs.
i32 dIslandIndex(const dxBody* body, dxBody* const* bodies, i32 nb);

// Moves a body by its velocities.
void dxStepBody(dxBody* body, dReal step);
// Lets the bodies that are attached to this one take their place on it.
void dStepAttachedBodies(dxBody* carrier);

} // namespace physics
