// Shapes and bodies as numbers: events and trace results have room for 32 bits.
#pragma once

#include "engine/types.h"

namespace physics {
struct dxBody;
struct dxGeom;
} // namespace physics

// 0 for null. The number of a deleted geom is never used again in the same process.
i32 PhysicGeomToId(const physics::dxGeom* geom);
i32 PhysicBodyToId(const physics::dxBody* body);

// The shape with that number among an object's shapes (CPhysic::GetGeom), or its body. Null when there is none.
physics::dxGeom* PhysicFindGeom(physics::dxGeom* shapes, i32 id);
physics::dxBody* PhysicFindBody(physics::dxGeom* shapes, i32 id);
