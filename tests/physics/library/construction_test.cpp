#include <doctest/doctest.h>

#include <cmath>
#include <cstdlib>
#include <string>
#include <vector>

#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/joints/joint_ball.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/joints/joint_slider.h"
#include "game/physics/library/state/state_stream.h"
#include "tests/physics/library/step_world.h"

using namespace physics;

namespace {

struct Part {
	dxGeom* geom;
	dxBody* body = nullptr;
	dxSpace* space = nullptr;

	dConstructionEvent Poll() { return dGeomPollConstructionEvent(geom, &body, &space); }
};

// Boxes in a row along x, each linked to the next and carried by one body; the first may stand on the ground.
struct Row {
	dxBody* body;
	dxSpace* space;
	std::vector<Part> parts;

	Row(StepWorld& w, int count, bool grounded, unsigned flags = 0, float hitpoints = 10) {
		dMatrix3 straight;
		dSetIdentity(straight);
		body = dBodyCreate(w.world);
		dBodySetPosition(body, 0, 10, 0);
		space = dConstructionCreateNode(w.world, body, w.space);
		REQUIRE(space);
		dBodySetActiveGeom(body, space, 0);
		for (int i = 0; i < count; i++) {
			dxGeom* geom = dCreateGeomTransform(space);
			dxGeom* box = dCreateBox(nullptr, 1, 1, 1);
			dGeomSetPosition(box, static_cast<float>(i), 0, 0);
			dGeomTransformSetGeom(geom, box);
			dGeomTransformSetCleanup(geom, 1);
			dGeomSetBody(geom, body);
			dBodyConstructionAddPart(body, geom, flags | (grounded && i == 0 ? +dxCNodeGround : 0u), 4, hitpoints);
			const dVector3 place = {static_cast<float>(i), 0, 0, 0};
			dGeomSetConstructionFrame(geom, place, straight);
			parts.push_back({geom});
		}
		for (int i = 0; i < count; i++) {
			std::vector<dxGeom*> linked;
			if (i > 0)
				linked.push_back(parts[i - 1].geom);
			if (i < count - 1)
				linked.push_back(parts[i + 1].geom);
			dGeomConstructionSetLinks(parts[i].geom, linked.data(), static_cast<int>(linked.size()));
		}
		dBodyFixIfGrounded(body);
	}

	void Hit(int part, float force) {
		dxConstructionLoad load;
		load.force[1] = force;
		dGeomConstructionHit(parts[part].geom, &load);
	}
};

struct ConstructionWorld : StepWorld {
	ConstructionWorld() {
		dSetConstructionSettings(3, 200, 1);
		dWorldSetGravity(world, 0, 0, 0);
	}
};

} // namespace

TEST_CASE("a chain on the ground breaks at a hit of three times the hit points") {
	ConstructionWorld w;
	float external, contact, gradual;
	dGetConstructionSettings(&external, &contact, &gradual);
	CHECK(external == doctest::Approx(3));
	CHECK(contact == doctest::Approx(200));
	CHECK(gradual == 1);

	Row row(w, 4, true);
	row.body->userdata = &w;
	CHECK(row.body->Has(dBODY_FIXED));
	row.Hit(1, 29.9f);
	CHECK(dWorldUpdateConstructions(w.world) == 0);
	for (Part& part : row.parts)
		CHECK(part.Poll() == dConstructionNothing);

	row.Hit(1, 30);
	CHECK(dGeomConstructionIsBroken(row.parts[1].geom));
	CHECK(dWorldUpdateConstructions(w.world) == 2);
	CHECK(row.parts[1].Poll() == dConstructionBroke);
	CHECK(row.parts[1].Poll() == dConstructionNothing);
	CHECK(row.parts[2].Poll() == dConstructionMoved);
	CHECK(row.parts[3].Poll() == dConstructionMoved);
	CHECK(row.parts[2].body == row.parts[3].body);
	CHECK(row.parts[2].space == row.parts[3].space);
	CHECK(row.parts[2].body != row.body);
	CHECK(row.parts[2].Poll() == dConstructionNewBody);
	row.parts[2].body->userdata = &w;
	CHECK(row.parts[2].Poll() == dConstructionNothing);

	// The first part stays where it was, on the old body.
	CHECK(row.parts[0].Poll() == dConstructionNewBody);
	CHECK(row.parts[0].geom->body == row.body);
	CHECK(row.body->Has(dBODY_FIXED));
	CHECK_FALSE(dBodyIsEnabled(row.body));
	CHECK(row.body->mass.mass == doctest::Approx(2));
	// Bodies are at the centre of their parts, and the hit continues with the part.
	CHECK(row.parts[1].body->pos[0] == doctest::Approx(1));
	CHECK(row.parts[1].body->facc[1] == 30);
	CHECK(row.parts[1].body->mass.mass == doctest::Approx(2));
	CHECK(row.parts[2].body->pos[0] == doctest::Approx(2.5));
	CHECK(row.parts[2].body->mass.mass == doctest::Approx(std::sqrt(8.0f)));
	for (int i = 0; i < 4; i++) {
		dGeomComputeAABB(row.parts[i].geom);
		CHECK(row.parts[i].geom->aabb[0] == doctest::Approx(i - 0.5));
		CHECK(row.parts[i].geom->aabb[1] == doctest::Approx(9.5));
	}
	dWorldCheck(w.world);
}

TEST_CASE("the last part that is left takes over the body") {
	ConstructionWorld w;
	Row row(w, 2, false);
	CHECK(dWorldGetConstructionCount(w.world) == 1);
	dGeomConstructionHit(row.parts[0].geom, nullptr);
	dWorldUpdateConstructions(w.world);
	CHECK(row.parts[0].Poll() == dConstructionBroke);
	CHECK(row.parts[1].Poll() == dConstructionTookBody);
	CHECK(row.parts[1].body == row.body);
	CHECK(row.body->construction_node == nullptr);
	CHECK(row.body->pos[0] == doctest::Approx(1));
	dWorldUpdateConstructions(w.world);
	CHECK(dWorldGetConstructionCount(w.world) == 0);

	// One part alone, that the hit leaves nothing of.
	Row single(w, 1, false);
	dGeomConstructionHit(single.parts[0].geom, nullptr);
	dWorldUpdateConstructions(w.world);
	CHECK(single.parts[0].Poll() == dConstructionBrokeLast);
	// The game may still go by the old body, until its next frame has let go of it.
	single.body->userdata = &w;
	for (i32 frame : {1, 2}) {
		dWorldBeginStep(w.world, 0.01f, frame, 0);
		dWorldUpdateConstructions(w.world);
		CHECK(dBodyGetWorld(single.body) == w.world);
	}
	single.body->userdata = nullptr;
	dWorldUpdateConstructions(w.world);
	CHECK(dBodyGetWorld(single.body) == nullptr);

	// The far end of three hangs on nothing but the broken middle.
	Row three(w, 3, true);
	dGeomConstructionHit(three.parts[1].geom, nullptr);
	dWorldUpdateConstructions(w.world);
	CHECK(three.parts[2].Poll() == dConstructionTookBody);
	CHECK(dBodyIsEnabled(three.parts[2].body));
	CHECK(three.parts[2].geom->parent_space == w.space);
}

TEST_CASE("the strength of a part") {
	ConstructionWorld w;
	SUBCASE("hits wear down a part that collapses gradually") {
		Row row(w, 2, false, dxCNodeGradual);
		row.Hit(0, 15);
		CHECK(row.parts[0].geom->construction_node->hitpoints == doctest::Approx(5));
		row.Hit(0, 15);
		CHECK(dGeomConstructionIsBroken(row.parts[0].geom));
		CHECK(dGeomGetConstructionState(row.parts[0].geom) == dxCNodeGradual);
	}
	SUBCASE("nothing breaks while the construction is held") {
		Row row(w, 2, false);
		dGeomSetConstructionGround(row.parts[0].geom, 1);
		CHECK_FALSE(dGeomConstructionCanBreak(row.parts[1].geom));
		row.Hit(1, 1e9f);
		CHECK_FALSE(dGeomConstructionIsBroken(row.parts[1].geom));
		dGeomSetConstructionGround(row.parts[0].geom, 0);
		row.Hit(1, 1e9f);
		CHECK(dGeomConstructionIsBroken(row.parts[1].geom));
	}
	SUBCASE("contacts count through the construction's own body, or any when it is fixed") {
		dxBody* other = dBodyCreate(w.world);
		dxConstructionLoad load;
		load.force[0] = 2000;
		for (bool grounded : {false, true}) {
			Row row(w, 2, grounded);
			dxConstructionNode* node = row.parts[1].geom->construction_node;
			node->SetOverLoaded(other, &load);
			CHECK(dGeomConstructionIsBroken(row.parts[1].geom) == grounded);
			node->SetOverLoaded(row.body, &load);
			CHECK(dGeomConstructionIsBroken(row.parts[1].geom));
		}
	}
	SUBCASE("a heavy body breaks the shelf that it falls on") {
		dWorldSetGravity(w.world, 0, -9.8f, 0);
		Row row(w, 3, true, 0, 0.1f);
		dxBody* weight = w.AddBox(1, 2, 12, 0, 100);
		for (int i = 0; i < 200; i++) {
			w.Step();
			dWorldUpdateConstructions(w.world);
		}
		CHECK(row.parts[2].Poll() == dConstructionBroke);
		CHECK(weight->pos[1] < 8);
	}
}

TEST_CASE("joints stay with their part, and the game's other joints on the body go") {
	ConstructionWorld w;
	Row row(w, 3, true);
	dxBody* lamp = dBodyCreate(w.world);
	dBodySetPosition(lamp, 2, 8, 0);
	dxJoint* wire = dJointCreateBall(w.world, nullptr);
	dJointAttach(wire, lamp, row.body);
	dJointSetBallAnchor(wire, 2, 9.5f, 0);
	dxJoint* lost = dJointCreateHinge(w.world, nullptr);
	dJointAttach(lost, row.body, nullptr);
	dxJoint* stiff = dJointCreateSlider(w.world, nullptr);
	dJointAttach(stiff, row.body, nullptr);
	dxJoint* hung[] = {wire, stiff};
	dGeomConstructionRegisterJoints(row.parts[2].geom, hung, 2);

	dGeomConstructionHit(row.parts[1].geom, nullptr);
	dWorldUpdateConstructions(w.world);
	REQUIRE(row.parts[2].Poll() == dConstructionTookBody);
	CHECK(dJointGetBody(wire, 1) == row.parts[2].body);
	CHECK_FALSE(wire->IsHeld());
	dVector3 anchor;
	dJointGetBallAnchor2(wire, anchor);
	CHECK(anchor[0] == doctest::Approx(2));
	CHECK(anchor[1] == doctest::Approx(9.5));
	// A slider can't change bodies.
	CHECK(w.world->nj == 1);
	dJointDestroy(wire);

	// A construction forgets a joint that the game destroys.
	Row other(w, 2, false);
	dxJoint* gone = dJointCreateBall(w.world, nullptr);
	dJointAttach(gone, other.body, nullptr);
	dGeomConstructionRegisterJoints(other.parts[0].geom, &gone, 1);
	dJointDestroy(gone);
	CHECK(other.parts[0].geom->construction_node->joints[0].joint == nullptr);
}

TEST_CASE("a construction ends with its body, and a part with its geom") {
	ConstructionWorld w;
	Row row(w, 3, false);
	dGeomDestroy(row.parts[1].geom);
	dWorldUpdateConstructions(w.world);
	CHECK(row.parts[2].Poll() == dConstructionTookBody);
	CHECK(row.parts[0].Poll() == dConstructionTookBody);
	dWorldUpdateConstructions(w.world);

	Row gone(w, 2, true);
	dBodyDestroy(gone.body);
	dWorldUpdateConstructions(w.world);
	CHECK(dWorldGetConstructionCount(w.world) == 0);
	CHECK(gone.parts[0].Poll() == dConstructionNothing);
	CHECK(w.world->nb == 2);
}

TEST_CASE("a part that broke off can be deleted before the game has asked for it") {
	ConstructionWorld w;
	auto canSave = [] {
		void* state;
		i32 size;
		const int saved = dSerializeSave(&state, &size, 1);
		dSerializeFree(state);
		return saved == 1;
	};
	const int before = g_pPhysicsRegistry->count;
	{
		// The part itself has a new body.
		Row row(w, 3, true);
		dGeomConstructionHit(row.parts[2].geom, nullptr);
		dWorldUpdateConstructions(w.world);
		CHECK(w.world->nb == 2);
		dGeomDestroy(row.parts[2].geom);
		CHECK(w.world->nb == 1);
		CHECK(canSave());
		dBodyDestroy(row.body);
		dWorldUpdateConstructions(w.world);
	}
	{
		// The body that the last part took over.
		Row row(w, 2, false);
		dGeomConstructionHit(row.parts[0].geom, nullptr);
		dWorldUpdateConstructions(w.world);
		dBodyDestroy(row.body);
		CHECK(row.parts[1].Poll() == dConstructionNothing);
		CHECK(canSave());
		dGeomDestroy(row.parts[0].geom);
		dWorldUpdateConstructions(w.world);
	}
	CHECK(w.world->nb == 0);
	// The manager stays, and three parts with two shapes each.
	CHECK(g_pPhysicsRegistry->count == before + 1 + 3 * 2);
}

TEST_CASE("a link that only one part has holds nothing") {
	ConstructionWorld w;
	Row row(w, 4, true);
	dGeomConstructionSetLinks(row.parts[0].geom, nullptr, 0);
	dGeomConstructionHit(row.parts[3].geom, nullptr);
	dWorldUpdateConstructions(w.world);
	CHECK(row.parts[1].Poll() == dConstructionMoved);
	CHECK(row.parts[2].Poll() == dConstructionMoved);
	CHECK(row.parts[0].geom->construction_node->owner == row.body->construction_node);
	CHECK(row.body->construction_node->current_list.head == row.parts[0].geom->construction_node);
	CHECK(row.parts[1].geom->construction_node->owner->current_list.tail == row.parts[2].geom->construction_node);
}

TEST_CASE("without room for another construction the parts stay together") {
	ConstructionWorld w;
	Row row(w, 4, true);
	int made = 0;
	for (dxBody* body = dBodyCreate(w.world); dConstructionCreateNode(w.world, body, nullptr); made++) {
		dBodyConstructionAddPart(body, dCreateSphere(nullptr, 1), 0, 1, 1);
		body = dBodyCreate(w.world);
	}
	CHECK(made == 1023);
	dGeomConstructionHit(row.parts[1].geom, nullptr);
	dWorldUpdateConstructions(w.world);
	CHECK(row.parts[1].Poll() == dConstructionBroke);
	for (int i : {0, 2, 3})
		CHECK(row.parts[i].geom->body == row.body);
}

TEST_CASE("constructions come back from a saved state with their numbers") {
	ConstructionWorld w;
	std::vector<Row> rows;
	for (int i = 0; i < 3; i++)
		rows.emplace_back(w, 3, i == 2);
	dBodyDestroy(rows[0].body);
	dWorldUpdateConstructions(w.world);
	const int before = g_pPhysicsRegistry->count, number = rows[2].body->construction_node->index;
	const i32 world = dSerializeWorldGetIndex(w.world), space = dSerializeSpaceGetIndex(w.space);
	const i32 part = dSerializeGeomGetIndex(rows[2].parts[1].geom), end = dSerializeGeomGetIndex(rows[2].parts[2].geom);
	const i32 contacts = dSerializeJointGroupGetIndex(w.contacts);
	void *plain, *links;
	i32 plainSize, linksSize;
	REQUIRE_MESSAGE(dSerializeSave(&plain, &plainSize, 1), dSerializeGetContext());
	REQUIRE_MESSAGE(dSerializeSave(&links, &linksSize, 2), dSerializeGetContext());
	dWorldDestroy(w.world);
	dClosePhysicsRegistry();
	dInitPhysicsMemory(16 << 20, 4 << 20);
	REQUIRE_MESSAGE(dSerializeLoad(plain, plainSize, 1), dSerializeGetContext());
	REQUIRE_MESSAGE(dSerializeLoad(links, linksSize, 2), dSerializeGetContext());
	dSerializeFree(plain);
	dSerializeFree(links);

	CHECK(g_pPhysicsRegistry->count == before);
	w.world = dSerializeWorldGetPtr(world);
	w.space = dSerializeSpaceGetPtr(space);
	w.contacts = dSerializeJointGroupGetPtr(contacts);
	CHECK(dWorldGetConstructionCount(w.world) == 2);
	Part middle = {dSerializeGeomGetPtr(part)}, last = {dSerializeGeomGetPtr(end)};
	CHECK(middle.geom->construction_node->owner->index == number);
	dGeomConstructionHit(middle.geom, nullptr);
	dWorldUpdateConstructions(w.world);
	CHECK(middle.Poll() == dConstructionBroke);
	CHECK(last.Poll() == dConstructionTookBody);
	w.Step();
	dWorldCheck(w.world);
}
