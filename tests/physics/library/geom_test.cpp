// Single geoms: contacts, bodies, transforms, pauses of collision and support by the ground.
#include "game/physics/library/collision/collision.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/mass.h"
#include "game/physics/library/state/state_stream.h"
#include "tests/physics/library/collision_world.h"

#include <doctest/doctest.h>

#include <cmath>
#include <string>

using namespace physics;

namespace {

struct Contacts {
	dContactGeom list[8];
	i32 count;

	Contacts(dxGeom* geom1, dxGeom* geom2) { count = dCollide(geom1, geom2, 8, list, sizeof list[0]); }
};

} // namespace

TEST_CASE("contacts name their geoms in the order asked for") {
	CollisionWorld physics;
	dxGeom* box = dCreateBox(physics.space, 2, 2, 2);
	dxGeom* sphere = dCreateSphere(physics.space, 1);
	dGeomSetPosition(sphere, 0, 1.9f, 0);
	for (bool box_first : {true, false}) {
		Contacts contacts(box_first ? box : sphere, box_first ? sphere : box);
		REQUIRE(contacts.count == 1);
		const dContactGeom& contact = contacts.list[0];
		CHECK(contact.depth == doctest::Approx(0.1));
		CHECK(contact.normal[0] == doctest::Approx(0));
		CHECK(contact.normal[1] == doctest::Approx(box_first ? -1 : 1));
		CHECK(contact.g1 == (box_first ? box : sphere));
		CHECK(contact.g2 == (box_first ? sphere : box));
	}
	CHECK(dCollide(box, sphere, 0, nullptr, 0) == 0);
	CHECK(dCollide(box, box, 1, nullptr, 0) == 0);
}

TEST_CASE("all pairs of shapes that touch have contacts") {
	CollisionWorld physics;
	dxGeom* shapes[] = {dCreateSphere(nullptr, 1), dCreateBox(nullptr, 2, 2, 2), dCreateCCylinder(nullptr, 1, 1),
	                    dCreatePlane(nullptr, 0, 2, 0, 1), dCreateRay(nullptr, 3)};
	dGeomRaySet(shapes[4], 0, 2.5f, 0, 0, -1, 0);
	for (int i = 0; i < 5; i++)
		for (int j = 0; j < 5; j++) {
			CAPTURE(i);
			CAPTURE(j);
			dxGeom* other = shapes[j];
			if (i == j && i < 3) {
				other = i == 0 ? dCreateSphere(nullptr, 1) : i == 1 ? dCreateBox(nullptr, 2, 2, 2) : dCreateCCylinder(nullptr, 1, 1);
			}
			if (j < 3)
				dGeomSetPosition(other, 0.1f, 0.2f, 0.1f);
			// Planes and rays have nothing to say to their own kind; planes meet rays.
			bool touch = i < 3 || j < 3 || i != j;
			CHECK((Contacts(shapes[i], other).count > 0) == touch);
			if (other != shapes[j])
				dGeomDestroy(other);
		}
	for (dxGeom* shape : shapes)
		dGeomDestroy(shape);
}

TEST_CASE("a capsule deep in a box is pushed out by the nearest side, wherever in it") {
	CollisionWorld physics;
	dxGeom* box = dCreateBox(physics.space, 4, 2, 2);
	dxGeom* capsule = dCreateCCylinder(physics.space, 0.4f, 0.8f);
	for (dReal x : {-0.3f, 0.0f, 0.01f, 0.7f}) {
		dGeomSetPosition(capsule, x, 0.5f, 0.1f);
		Contacts contacts(capsule, box);
		REQUIRE(contacts.count > 0);
		for (i32 i = 0; i < contacts.count; i++)
			CHECK(contacts.list[i].normal[1] == doctest::Approx(1));
	}
}

TEST_CASE("broken shapes have no contacts") {
	CollisionWorld physics;
	dxGeom* ground = dCreateBox(physics.space, 10, 10, 10);
	dxGeom* box = dCreateBox(physics.space, -1, 1, 1);
	CHECK(Contacts(box, ground).count == 0);
	dGeomBoxSetLengths(box, 1, NAN, 1);
	CHECK(Contacts(box, ground).count == 0);
	dGeomBoxSetLengths(box, 1, 1, 1);
	CHECK(Contacts(box, ground).count > 0);
	dGeomSetPosition(box, NAN, 0, 0);
	CHECK(Contacts(box, ground).count == 0);

	// A shape that has lost its body is nowhere until it is placed, and has a place of its own then.
	dxGeom* orphans[] = {dCreateBox(physics.space, 1, 1, 1), dCreateBox(physics.space, 1, 1, 1)};
	for (dxGeom* orphan : orphans)
		dBodyDestroy(physics.AddBody(orphan, 0, 0, 0));
	CHECK(dWorldGetActiveGeomCount(physics.world) == 0);
	CHECK(Contacts(orphans[0], ground).count == 0);
	dGeomSetPosition(orphans[0], 3, 0, 0);
	CHECK(Contacts(orphans[0], ground).count > 0);
	CHECK(dGeomGetPosition(orphans[1])[0] == 0);
}

TEST_CASE("a geom shares its body's place and keeps it when it is freed") {
	CollisionWorld physics;
	dxGeom* box = dCreateBox(physics.space, 1, 1, 1);
	dxGeom* sphere = dCreateSphere(physics.space, 1);
	dxBody* body = physics.AddBody(box, 1, 2, 3);
	dGeomSetBody(sphere, body);
	CHECK(dGeomGetBodyNext(sphere) == box);
	CHECK(Contacts(box, sphere).count == 0);
	dGeomSetPosition(sphere, 4, 5, 6);
	CHECK(dBodyGetPosition(body)[0] == 4);
	dGeomSetBody(sphere, nullptr);
	dBodySetPosition(body, 0, 0, 0);
	CHECK(dGeomGetPosition(sphere)[0] == 4);
	CHECK(dGeomGetPosition(box)[0] == 0);
	CHECK(dGeomGetBody(sphere) == nullptr);
}

TEST_CASE("a transform lends its place to the child") {
	CollisionWorld physics;
	dxGeom* transform = dCreateGeomTransform(physics.space);
	dxGeom* ground = dCreatePlane(physics.space, 0, 1, 0, 0);
	CHECK(dGeomComputeAABB(transform)[0] == 1e30f);
	CHECK(Contacts(transform, ground).count == 0);

	dxGeom* child = dCreateSphere(nullptr, 1);
	dGeomSetPosition(child, 2, 0, 0);
	dGeomTransformSetGeom(transform, child);
	dxBody* body = physics.AddBody(transform, 0, 2.5f, 0);
	// The child hangs 2 below the body once that has turned by -90 degrees about z.
	dBodySetQuaternion(body, std::begin({std::sqrt(0.5f), 0.0f, 0.0f, -std::sqrt(0.5f)}));
	const dReal* aabb = dGeomComputeAABB(transform);
	CHECK(aabb[1] == doctest::Approx(-0.5));
	CHECK(aabb[4] == doctest::Approx(1));
	for (int info : {0, 1}) {
		dGeomTransformSetInfo(transform, info);
		Contacts contacts(ground, transform);
		REQUIRE(contacts.count == 1);
		CHECK(contacts.list[0].depth == doctest::Approx(0.5));
		CHECK(contacts.list[0].g2 == (info ? transform : child));
	}
	CHECK(dGeomGetPosition(child)[0] == 2);
	CHECK(dGeomGetBody(child) == nullptr);
	CHECK(dBodyGetRadius(body) == doctest::Approx(3));

	dMass mass;
	transform->ConstructionRequest({dConstructionRequest::MASS, &mass});
	CHECK(mass.mass == doctest::Approx(4.18879));
	CHECK(mass.c[0] == doctest::Approx(2));

	i32 objects = g_pPhysicsRegistry->count;
	dGeomTransformSetCleanup(transform, 1);
	dGeomTransformSetGeom(transform, nullptr);
	CHECK(g_pPhysicsRegistry->count == objects - 1);
}

TEST_CASE("collisions pause for some steps, and as long as the partner's") {
	CollisionWorld physics;
	dxGeom* limb = dCreateBox(physics.space, 1, 1, 1);
	dxGeom* carrier = dCreateBox(physics.space, 1, 1, 1);
	dxGeom* wall = dCreateBox(physics.space, 1, 1, 1);
	dxWorld* world = physics.world;
	auto pass = [&](int steps) {
		while (steps--)
			physics.PassTime(0.01f);
	};

	dGeomSetTempDisabled(limb, world, nullptr);
	pass(3);
	CHECK(dGeomPairTempDisableCheck(wall, limb, world));
	pass(3); // touching has prolonged it
	CHECK(dGeomCheckTempDisabled(limb, world->step_count));
	pass(1);
	CHECK(!dGeomPairTempDisableCheck(limb, wall, world));
	CHECK(!dGeomIsTempDisabled(limb));

	dGeomSetTempDisabled(limb, world, carrier);
	CHECK(dGeomGetTempDisabledLink(limb) == carrier);
	pass(4);
	dGeomSetTempDisabled(carrier, world, limb); // a circle, which must not hang
	CHECK(dGeomCheckTempDisabled(limb, world->step_count));
	pass(4);
	CHECK(!dGeomCheckTempDisabled(limb, world->step_count));
	CHECK(!dGeomIsTempDisabled(carrier));

	dGeomSetTempDisabled(limb, world, carrier);
	dGeomDestroy(carrier);
	CHECK(dGeomGetTempDisabledLink(limb) == nullptr);

	// While the body sleeps, the pause doesn't run out.
	dxBody* body = physics.AddBody(limb, 0, 0, 0, false);
	pass(10);
	CHECK(dGeomPairTempDisableCheck(limb, wall, world));
	dBodyEnable(body);
	pass(4);
	CHECK(!dGeomPairTempDisableCheck(limb, wall, world));
}

TEST_CASE("a capsule remembers the ground that held it") {
	CollisionWorld physics;
	dxGeom* actor = dCreateCCylinder(physics.space, 1, 1);
	CHECK(dGeomGetGroundId(actor) == -1);
	dGeomEnableContactCallback(actor, 0.5f);
	dWorldBeginStep(physics.world, 0.01f, 1, 1234);
	actor->OnContact(physics.world, nullptr, 0.5f);
	CHECK(dGeomGetGroundState(actor) == 0);
	actor->OnContact(physics.world, nullptr, 0.51f);
	CHECK(dGeomGetGroundState(actor) == 1234);
	dxGeom* box = dCreateBox(physics.space, 1, 1, 1);
	dGeomEnableContactCallback(box, 0.5f);
	box->OnContact(physics.world, nullptr, 1);
	CHECK(dGeomGetGroundState(box) == -1);
}
