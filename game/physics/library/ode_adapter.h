// The packaged ODE computes masses and the contacts of primitive shapes. Its functions carry the names of this
// library's own, so ode_adapter.cpp alone includes its headers.
#pragma once

#include "game/physics/library/collision/collision.h"
#include "game/physics/library/mass.h"

namespace physics {

// The collider of every pair of primitives.
dColliderFn dCollidePrimitives;
// For boxes and capped cylinders.
dReal dPrimitivePointDepth(dxGeom* geom, dReal x, dReal y, dReal z);

} // namespace physics
