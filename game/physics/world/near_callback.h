// Contacts between the geoms of the physics world.
#pragma once

namespace physics {
struct dxGeom;
}

// Called for every two geoms that may touch. Makes their contact joints, and tells their owners about the deepest contact.
// The data is the stepper.
void PhysicNearCallback(void* data, physics::dxGeom* geom1, physics::dxGeom* geom2);
