// Shapes and bodies as numbers: events and trace results have room for 32 bits.
#pragma once

#include "engine/types.h"

namespace physics {
struct dxBody;
struct dxGeom;
} // namespace physics

// 0 for null. The number of what is gone never comes again in the same process.
i32 PhysicGeomToId(const physics::dxGeom* geom);
i32 PhysicBodyToId(const physics::dxBody* body);

// What the number names among an object's shapes (CPhysic::GetGeom) and their bodies; null when it is
// none of them.
physics::dxGeom* PhysicFindGeom(physics::dxGeom* shapes, i32 id);
physics::dxBody* PhysicFindBody(physics::dxGeom* shapes, i32 id);
