// A physics world with memory of its own, for one test.
#pragma once

#include "game/physics/library/memory.h"
#include "game/physics/library/object.h"
#include "game/physics/library/world.h"

struct PhysicsMemory {
	explicit PhysicsMemory(int worldBytes = 4 << 20) { physics::dInitPhysicsMemory(2 << 20, worldBytes); }
	~PhysicsMemory() {
		physics::dDestroyMemoryManagers();
		physics::dClosePhysicsRegistry();
	}
};

struct PhysicsWorld {
	physics::dxWorld* world;

	PhysicsWorld() {
		physics::dInitPhysicsMemory(2 << 20, 4 << 20);
		world = physics::dWorldCreate();
	}
	~PhysicsWorld() {
		physics::dWorldDestroy(world);
		physics::dClosePhysicsRegistry();
	}
	void PassTime(float seconds) { physics::dWorldBeginStep(world, seconds, 0, 0); }
};
