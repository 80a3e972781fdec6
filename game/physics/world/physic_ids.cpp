#include "game/physics/world/physic_ids.h"

i32 PhysicGeomToId(const physics::dxGeom* geom) {
	return 0;
}
