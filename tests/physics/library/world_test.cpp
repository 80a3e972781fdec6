#include <doctest/doctest.h>

#include <string>

#include "game/physics/library/bodies/body.h"
#include "tests/physics/library/physics_world.h"

using namespace physics;

TEST_CASE_FIXTURE(PhysicsWorld, "sleep templates") {
	dAutoDisableParams params = {};
	REQUIRE(dWorldGetAutoDisableParams(world, params, nullptr) == 1);
	CHECK(params.steps == 1);
	CHECK(params.time0 == 0.7f);
	CHECK(params.time1 == 3.0f);
	CHECK(params.lvel0 == doctest::Approx(0.04));
	CHECK(params.avel0 == doctest::Approx(0.04));
	CHECK(params.lvel1 == doctest::Approx(0.2));
	CHECK(params.avel1 == doctest::Approx(0.2));

	CHECK(dWorldAddAutoDisable(world, params, "ragdoll") == 1);
	params.steps = 0;
	CHECK(dWorldSetAutoDisable(world, params, "none") == 1);
	std::string names;
	for (dAutoDisable* entry = world->autodisable_templates; entry; entry = entry->next)
		names += std::string(entry->name) + " ";
	CHECK(names == "world none ragdoll ");

	CHECK(dWorldAddAutoDisable(world, params, "ragdoll") == 0);
	CHECK(dWorldFindAutoDisable(world, "ragdoll")->steps == 1);
	CHECK(dWorldSetAutoDisable(world, params, "ragdoll") == 0);
	CHECK(dWorldFindAutoDisable(world, "ragdoll")->steps == 0);
	CHECK(dWorldGetAutoDisableParams(world, params, "Ragdoll") == 0);

	dxBody* body = dBodyCreate(world);
	CHECK(dBodySetAutoDisable(body, "none") == 1);
	CHECK(dBodySetAutoDisable(body, "nobody") == 0);
	CHECK(body->autodisable == dWorldFindAutoDisable(world, "none"));
}

static std::string order(dxWorld* world) {
	std::string names;
	for (dxBody* body = world->firstbody; body; body = body->next)
		names += dBodyGetName(body);
	REQUIRE(*world->body_tail == nullptr);
	dWorldCheck(world);
	return names;
}

TEST_CASE_FIXTURE(PhysicsWorld, "awake bodies stand before those that sleep") {
	dxBody* bodies[3];
	const char* names[] = {"a", "b", "c"};
	for (int i = 0; i < 3; i++) {
		bodies[i] = dBodyCreate(world);
		dBodySetName(bodies[i], names[i]);
	}
	auto [a, b, c] = bodies;
	CHECK(order(world) == "cba");
	dBodyDisable(c);
	CHECK(order(world) == "bac");
	dBodyDisable(b);
	CHECK(order(world) == "acb");
	CHECK(dWorldGetBodyIndex(world, a) == 1);

	PassTime(1.5f);
	dBodyEnable(b);
	CHECK(order(world) == "bac");
	CHECK(dBodyEnable(a) == 1);
	CHECK(order(world) == "abc");
	CHECK(a->idle_time0 == 1.5f);

	dBodyFreeze(c);
	CHECK(dBodyEnable(c) == 0);
	CHECK(order(world) == "abc");

	dBodySetLinearVel(a, 1, 2, 3);
	dWorldDisableAllBodies(world);
	CHECK(!dWorldHasEnabledBodies(world));
	CHECK(a->lvel[1] == 0);
	dBodyDestroy(c);
	dBodyDestroy(a);
	CHECK(order(world) == "b");
	dBodyDestroy(b);
	CHECK(order(world) == "");
	dBodyCreate(world);
	CHECK(order(world) == "<nodesc>");
}

TEST_CASE_FIXTURE(PhysicsWorld, "the clock goes on after days of play") {
	world->clock_sum = 400000;
	for (int i = 0; i < 100; i++)
		PassTime(0.01f);
	CHECK(world->clock == doctest::Approx(400001).epsilon(1e-7));
}
