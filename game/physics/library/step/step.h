// Moving a world on by one step. dWorldBeginStep and the collision pass come first.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

// Solves each island as a whole: exact for joined bodies, at a cost that grows with the island.
void dWorldQuickStep(dxWorld* world, dReal step);
// Solves joint by joint, several times in each step: cheap and stable for heaps.
void dWorldStepFast1(dxWorld* world, dReal step, i32 iterations);

// Whether the fast stepper solves a joint's rows as an exact complementarity problem. 0 clamps them, which is faster.
void dSetStepFastFlag(i32 flag);
i32 dGetStepFastFlag();

} // namespace physics
