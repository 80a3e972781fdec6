// Contacts between the geoms of the physics world.
#pragma once

namespace physics {
struct dxGeom;
}

// Called for every two geoms that may touch: makes their contact joints and tells their owners of the
// deepest contact. The data is the stepper.
void PhysicNearCallback(void* data, physics::dxGeom* geom1, physics::dxGeom* geom2);
