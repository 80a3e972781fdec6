// The values that the builder of a breakable construction passes to each of its parts.
#pragma once

#include "engine/types.h"

class PhysicCompositeScript;
class PhysicSystemBody;
namespace physics {
struct dxBody;
struct dxGeom;
struct dxSpace;
struct dMass;
} // namespace physics

// Places are in game units and in the frame of the physics file.
struct PhysicPartSetup {
	physics::dxBody* body;   // one for all parts
	physics::dxSpace* space; // the construction's own
	QMatrix4 placement;      // of this part
	const PhysicSystemBody* record;
	const PhysicCompositeScript* shapes;
	physics::dMass* mass; // mass of the parts so far, to which the part adds its own
	// The part writes its shapes and their places here, up to the given number.
	physics::dxGeom** geoms;
	QVec3* positions;
	i32 capacity;
	bool isMaster;
};
