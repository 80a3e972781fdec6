// A physics world with a space that holds everything.
#pragma once

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "tests/physics/library/physics_world.h"

struct CollisionWorld : PhysicsWorld {
	physics::dxSpace* space = physics::dSimpleSpaceCreate(nullptr);

	~CollisionWorld() { physics::dSpaceDestroy(space); }

	// Gives the geom a body of its own, which it stands for in the collision pass.
	physics::dxBody* AddBody(physics::dxGeom* geom, float x, float y, float z, bool awake = true) {
		physics::dxBody* body = physics::dBodyCreate(world);
		physics::dBodySetPosition(body, x, y, z);
		physics::dGeomSetBody(geom, body);
		physics::dBodySetActiveGeom(body, geom, 0);
		if (!awake)
			physics::dBodyDisable(body);
		return body;
	}
};
