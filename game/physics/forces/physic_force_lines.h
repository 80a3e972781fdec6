// Lines that show forces for a moment, for developers.
#pragma once

#include "engine/types.h"

namespace physics {
struct dxBody;
}

// Starts and forces in game units. The lines stay for game_physic_debug_draw_forces milliseconds; more
// than 256 at a time are not drawn.
void PhysicDrawForce(const QVec3& start, const QVec3& force, u32 colour);
void PhysicDrawBodyForce(physics::dxBody* body, const QVec3& force, u32 colour);
