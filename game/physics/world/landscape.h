// The level's own geometry as one geom of the physics world.
#pragma once

#include "engine/types.h"
#include "game/physics/library/collision/collision.h"

// A contact as the near callback gets it. Only those of the landscape have the two words of the host.
struct PhysicContact {
	physics::dContactGeom geom;
	u32 face = 0;
	u32 surface = 0; // the material id stands above the lowest byte
	physics::dVector3 frictionDirection = {};
};

// The limit for the contacts between two geoms.
inline constexpr i32 MAX_PAIR_CONTACTS = 128;

// Once in a process; later calls change nothing.
void PhysicRegisterLandscapeClass();
i32 PhysicGetLandscapeClass(); // -1 before
// Its contacts come from the host's world. Only spheres, boxes and capsules touch it.
physics::dxGeom* PhysicCreateLandscape(physics::dxSpace* space);
