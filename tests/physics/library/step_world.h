// A physics world that runs whole steps, with contacts as the game makes them.
#pragma once

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/joints/joint_contact.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/step/step.h"
#include "tests/physics/library/physics_world.h"

struct StepWorld : PhysicsWorld {
	physics::dxSpace* space = physics::dSimpleSpaceCreate(nullptr);
	physics::dxJointGroup* contacts = physics::dJointGroupCreate(0);
	physics::dSurfaceParameters surface;
	bool quick = false;
	int iterations = 10;

	StepWorld() {
		physics::dResizeTempMemory(16 << 20);
		physics::dWorldSetGravity(world, 0, -9.8f, 0);
		physics::dWorldSetERP(world, 0.9f);
		physics::dWorldSetCFM(world, 1e-10f);
		physics::dWorldSetContactSurfaceLayer(world, 0.001f);
		physics::dWorldSetVelocityLimits(world, 30, 55);
		surface.mode = physics::dContactSoftERP | physics::dContactApprox1;
		surface.mu = 0.8f;
		surface.soft_erp = 0.3f;
	}

	void AddFloor() { physics::dCreatePlane(space, 0, 1, 0, 0); }

	physics::dxBody* AddBox(float size, float x, float y, float z, float mass = 1) {
		physics::dxBody* body = physics::dBodyCreate(world);
		physics::dMass record;
		physics::dMassSetBoxTotal(&record, mass, size, size, size);
		physics::dBodySetMass(body, &record);
		physics::dBodySetPosition(body, x, y, z);
		physics::dxGeom* geom = physics::dCreateBox(space, size, size, size);
		physics::dGeomSetBody(geom, body);
		physics::dBodySetActiveGeom(body, geom, 0);
		return body;
	}

	void Step(float seconds = 0.01f) {
		Collide(seconds);
		Solve(seconds);
		EmptyContacts();
	}
	void Collide(float seconds) {
		physics::dWorldBeginStep(world, seconds, 0, 0);
		physics::dWorldCollide(world, space, this, Touch);
	}
	void Solve(float seconds) {
		if (quick)
			physics::dWorldQuickStep(world, seconds);
		else
			physics::dWorldStepFast1(world, seconds, iterations);
	}
	void EmptyContacts() { physics::dJointGroupEmpty(contacts); }

private:
	static void Touch(void* data, physics::dxGeom* geom1, physics::dxGeom* geom2) {
		auto* self = static_cast<StepWorld*>(data);
		if (geom1->body && geom2->body && physics::dBodiesShareNonContactJoint(geom1->body, geom2->body))
			return;
		physics::dContactGeom found[8];
		const int count = physics::dCollide(geom1, geom2, 8, found, sizeof found[0]);
		const float no_direction[4] = {};
		for (int i = 0; i < count; i++) {
			auto* joint = physics::dJointCreateContact(self->world, self->contacts, self->surface, found[i], no_direction);
			physics::dBodyPairContactWake(joint, geom1->body, geom2->body);
		}
	}
};
