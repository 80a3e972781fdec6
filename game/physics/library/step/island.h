// Splits the awake bodies into islands that joints connect, puts idle bodies to sleep and wakes those that a moving
// neighbour reaches.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

// How many bodies and joints hang together. Sleeping and frozen bodies at the end of a joint don't count: such a joint holds
// to the world.
struct dIsland {
	i32 bodies, joints;
};

// Moves the bodies of some islands, which follow one another in both lists.
using dIslandStepper = void(dxWorld* world, dxBody** bodies, dxJoint** joints, const dIsland* islands, i32 count, dReal step);

// Hands islands over as soon as they have that many bodies together.
void dxProcessIslands(dxWorld* world, dReal step, dIslandStepper* stepper, i32 together);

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
