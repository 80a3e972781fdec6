// What the builder of a breakable construction hands to each of its parts.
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
	physics::dMass* mass; // of the parts so far; the part adds its own
	// The part puts its shapes and their places here, at most so many.
	physics::dxGeom** geoms;
	QVec3* positions;
	i32 capacity;
	bool isMaster;
};
