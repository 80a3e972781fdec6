#include <doctest/doctest.h>

#include <cmath>
#include <initializer_list>
#include <limits>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/rotation.h"
#include "tests/physics/library/physics_world.h"

using namespace physics;

TEST_CASE_FIXTURE(PhysicsWorld, "a set pose is the pose in which the body idles") {
	dxBody* body = dBodyCreate(world);
	dBodySetPosition(body, 1, 2, 3);
	for (const dReal* position : {body->pos, body->idle_pos0, body->idle_pos1})
		CHECK(position[1] == 2);

	dMatrix3 R;
	dRFromAxisAndAngle(R, 0, 1, 0, 2.5f);
	dBodySetRotation(body, R);
	dQuaternion q;
	dQFromAxisAndAngle(q, 0, 1, 0, 2.5f);
	for (int i = 0; i < 4; i++) {
		CHECK(body->q[i] == doctest::Approx(q[i]));
		CHECK(body->idle_q0[i] == body->q[i]);
		CHECK(body->idle_q1[i] == body->q[i]);
	}
	CHECK(body->R[2] == doctest::Approx(std::sin(2.5)));
	dVector3 forward, back;
	dBodyVectorToWorld(body, 1, 0, 0, forward);
	dBodyVectorFromWorld(body, forward[0], forward[1], forward[2], back);
	CHECK(back[0] == doctest::Approx(1));
}

TEST_CASE_FIXTURE(PhysicsWorld, "forces") {
	dxBody* body = dBodyCreate(world);
	const dReal infinite = std::numeric_limits<dReal>::infinity();
	dBodyAddForce(body, 1, infinite, 0);
	dBodyAddForce(body, std::nanf(""), 0, 0);
	const dVector3 force = {1, 2, 3, 0}, broken = {0, 0, infinite, 0};
	dBodyAddForceAndTorque(body, force, broken);
	CHECK(dLength3(body->facc) == 0);

	dBodySetPosition(body, 10, 0, 0);
	dBodyAddForceAtPos(body, 0, 5, 0, 12, 0, 0);
	CHECK(body->facc[1] == 5);
	CHECK(body->tacc[2] == 10);

	dBodyDisable(body);
	dBodySetForce(body, 7, 7, 7);
	dBodySetTorque(body, 7, 7, 7);
	CHECK(body->facc[1] == 5);
	CHECK(body->tacc[1] == 7);
}

TEST_CASE_FIXTURE(PhysicsWorld, "a mass that would break the simulation is ignored") {
	dxBody* body = dBodyCreate(world);
	dMass mass;
	dMassSetBoxTotal(&mass, 2, 1, 1, 1);
	dBodySetMass(body, &mass);
	CHECK(body->invMass == 0.5f);
	CHECK(body->invI[0] == doctest::Approx(3));
	for (dReal wrong : {0.0f, -1.0f, std::nanf("")}) {
		dMass other = mass;
		other.mass = wrong;
		dBodySetMass(body, &other);
		CHECK(dBodyGetMassValue(body) == 2);
	}
	// A flat box is a point: it can be moved, and turns like a body of inertia 1.
	dMassSetBoxTotal(&mass, 4, 1, 0, 1);
	dBodySetMass(body, &mass);
	CHECK(body->invMass == 0.25f);
	CHECK(body->invI[5] == 1);
}

TEST_CASE_FIXTURE(PhysicsWorld, "own gravity is one vector for good") {
	dxBody* body = dBodyCreate(world);
	CHECK(body->gravity == world->gravity);
	const dVector3 down = {0, -1, 0, 0}, up = {0, 1, 0, 0};
	dBodySetGravity(body, down);
	const dReal* own = body->gravity;
	dBodySetGravity(body, up);
	CHECK(body->gravity == own);
	CHECK(own[1] == 1);
	CHECK(world->gravity[1] == 0);
}

TEST_CASE_FIXTURE(PhysicsWorld, "an attachment carries as much load as it is strong") {
	dxBody* carrier = dBodyCreate(world);
	dxBody* body = dBodyCreate(world);
	dxBody* other = dBodyCreate(world);
	dBodySetPosition(body, 0, 2, 0);
	REQUIRE(dBodyAttach(body, carrier, 10) == 1);
	dBodyAttach(other, carrier, 10);
	CHECK(body->attach_info->rel_pos[1] == 2);
	dBodySetLinearVel(body, 1, 1, 1);

	const dVector3 strong = {6, 8, 0, 0}, weak = {0, 0, 0.1f, 0};
	CHECK(dBodyAttachApplyLoad(body, strong) == 0);
	CHECK(body->attach_info->strength == 0);
	CHECK(dBodyGetAttachedTo(body) == carrier);
	CHECK(dBodyAttachApplyLoad(body, weak) == 1);
	CHECK(dBodyGetAttachedTo(body) == nullptr);
	CHECK(body->lvel[0] == 0);
	CHECK(dBodyDetach(body) == 0);

	dBodyDestroy(carrier);
	CHECK(dBodyGetAttachedTo(other) == nullptr);
}

TEST_CASE_FIXTURE(PhysicsWorld, "a body near one that never collides only collides in some steps") {
	dxBody* body = dBodyCreate(world);
	CHECK(dBodyCanCollideNow(body));
	CHECK(dBodyCanCollideNow(body));
	body->flags |= dBODY_NEAR_NO_COLLIDE;
	dWorldBeginStep(world, 0.01f, 1, 1000);
	CHECK(dBodyCanCollideNow(body));
	dWorldBeginStep(world, 0.01f, 2, 1300);
	CHECK(!dBodyCanCollideNow(body));
	dWorldBeginStep(world, 0.01f, 3, 1700);
	CHECK(dBodyCanCollideNow(body));
	dBodyFreeze(body);
	CHECK(!dBodyCanCollideNow(body));
}
