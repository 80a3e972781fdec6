// Shapes as numbers: events and trace results have room for 32 bits.
#pragma once

#include "engine/types.h"

namespace physics {
struct dxGeom;
}

// 0 for null.
i32 PhysicGeomToId(const physics::dxGeom* geom);
