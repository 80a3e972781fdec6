// The broad phase: spaces, and the pass over the awake objects of a world.
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "tests/physics/library/collision_world.h"
#include "tests/physics/library/heap_watch.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

using namespace physics;

namespace {

using Pair = std::pair<dxGeom*, dxGeom*>;

void Collect(void* data, dxGeom* geom1, dxGeom* geom2) {
	static_cast<std::vector<Pair>*>(data)->emplace_back(geom1, geom2);
}

std::vector<Pair> Collide(CollisionWorld& physics) {
	std::vector<Pair> pairs;
	physics.PassTime(0.01f);
	dWorldCollide(physics.world, physics.space, &pairs, Collect);
	return pairs;
}

dxSpace* MakeRoom(dxSpace* parent, bool tree, float half = 20, i32 depth = 3) {
	const dReal centre[3] = {}, extents[3] = {half, half, half};
	return tree ? dQuadTreeSpaceCreate(parent, centre, extents, depth) : dSimpleSpaceCreate(parent);
}

} // namespace

TEST_CASE("a quad-tree keeps each geom in the smallest block that holds it") {
	CollisionWorld physics;
	dxSpace* space = MakeRoom(physics.space, true, 8);
	CHECK(std::string(dSpaceGetStatus(space)) == "c:0 d:3 m:6976 enabled");
	CHECK(std::string(dSpaceGetStatus(physics.space)) == "c:1 m:160 enabled");

	dxGeom* box = dCreateBox(space, 1, 1, 1);
	auto block_size = [&] { return box->block->MaxX - box->block->MinX; };
	struct {
		float x, z, size;
	} cases[] = {
		{1, 1, 2},     // inside a leaf
		{-1, -1, 2},   // across both split lines from there
		{0, 1, 16},    // on the line that splits the root
		{4, 1, 8},     // on the line that splits a quarter
		{7.5, 7.5, 2}, // touching the edge of the tree
		{9, 0, 16},    // outside
	};
	for (auto& place : cases) {
		CAPTURE(place.x);
		dGeomSetPosition(box, place.x, 0, place.z);
		dSpaceClean(space);
		CHECK(block_size() == place.size);
		CHECK(dSpaceGetNumGeoms(space) == 1);
		for (dxQuadTreeBlock* block = box->block; block; block = block->Parent) {
			CHECK(block->GeomCount == 1);
			CHECK(block->Dirty == 0);
		}
	}
	dGeomDestroy(box);
	dSpaceClean(space);
	CHECK(space->aabb[0] == 1e30f);
	CHECK(space->aabb[4] == -1e30f);
}

TEST_CASE("the pass pairs awake objects with the objects that they touch") {
	for (bool tree : {false, true}) {
		CAPTURE(tree);
		CollisionWorld physics;
		dxSpace* room = MakeRoom(physics.space, tree);
		dxGeom* s = dCreateBox(room, 1, 1, 1);
		dxGeom* a = dCreateBox(room, 1, 1, 1);
		dxGeom* b = dCreateBox(room, 1, 1, 1);
		physics.AddBody(s, 0, 0, 0, false);
		dxBody* awake = physics.AddBody(a, 0.9f, 0, 0);
		physics.AddBody(b, 10, 0, 0);

		Pair expected = tree ? Pair(a, s) : Pair(s, a);
		CHECK(Collide(physics) == std::vector{expected});
		dGeomDisable(a);
		CHECK(Collide(physics).empty());
		dGeomEnable(a);
		dBodyDisable(awake);
		CHECK(Collide(physics).empty());
	}
}

TEST_CASE("the pass finds the same pairs as comparing all boxes") {
	constexpr int BOXES = 300, STEPS = 100;
	for (bool tree : {false, true}) {
		CAPTURE(tree);
		CollisionWorld physics;
		std::mt19937 random(7);
		auto between = [&](float low, float high) { return std::uniform_real_distribution<float>(low, high)(random); };
		dxSpace* rooms[5];
		for (dxSpace*& room : rooms)
			room = MakeRoom(physics.space, tree, 15);
		// Geoms right in the main space take part as well.
		rooms[4] = physics.space;

		std::vector<dxGeom*> boxes;
		for (int i = 0; i < BOXES; i++) {
			dxGeom* box = dCreateBox(rooms[random() % 5], between(0.5f, 3), between(0.5f, 3), between(0.5f, 3));
			dGeomSetCategoryBits(box, 1u << random() % 3);
			dGeomSetCollideBits(box, random() % 4 ? 7 : 5);
			physics.AddBody(box, between(-20, 20), between(-3, 3), between(-20, 20), random() % 3 == 0);
			boxes.push_back(box);
		}
		size_t found = 0;
		for (int step = 0; step < STEPS; step++) {
			for (dxGeom* box : boxes) {
				dxBody* body = dGeomGetBody(box);
				const dReal* at = dBodyGetPosition(body);
				if (dBodyIsEnabled(body) || random() % 20 == 0)
					dBodySetPosition(body, at[0] + between(-1, 1), at[1], at[2] + between(-1, 1));
				if (random() % 20 == 0)
					dBodyIsEnabled(body) ? dBodyDisable(body) : (void)dBodyEnable(body);
				// Others may ask one room alone in between.
				if (random() % 100 == 0)
					dSpaceClean(rooms[random() % 5]);
			}
			std::vector<Pair> pairs = Collide(physics), expected;
			for (Pair& pair : pairs)
				pair = std::minmax({pair.first, pair.second});
			for (size_t i = 0; i < boxes.size(); i++)
				for (size_t j = 0; j < i; j++) {
					dxGeom *p = boxes[i], *q = boxes[j];
					if (!dBodyIsEnabled(dGeomGetBody(p)) && !dBodyIsEnabled(dGeomGetBody(q)))
						continue;
					const dReal *u = dGeomComputeAABB(p), *v = dGeomComputeAABB(q);
					bool apart = u[4] < v[0] || v[4] < u[0] || u[5] < v[1] || v[5] < u[1] || u[6] < v[2] || v[6] < u[2];
					bool match = (p->category_bits & q->collide_bits) && (q->category_bits & p->collide_bits);
					if (match && !apart)
						expected.push_back(std::minmax({p, q}));
				}
			std::sort(pairs.begin(), pairs.end());
			std::sort(expected.begin(), expected.end());
			REQUIRE(pairs == expected);
			found += pairs.size();
		}
		CHECK(found > 1000);
	}
}

TEST_CASE("the pass allocates nothing") {
	CollisionWorld physics;
	dxSpace* room = MakeRoom(physics.space, true);
	for (int i = 0; i < 50; i++)
		physics.AddBody(i % 2 ? dCreateBox(room, 2, 2, 2) : dCreateCCylinder(room, 1, 1), i * 0.5f, 0, 0, i % 3);
	int contacts = 0;
	dNearCallback* near = [](void* data, dxGeom* geom1, dxGeom* geom2) {
		dContactGeom found[8];
		*static_cast<int*>(data) += dCollide(geom1, geom2, 8, found, sizeof found[0]);
	};
	dWorldCollide(physics.world, physics.space, &contacts, near);
	CHECK(contacts > 50);
	HeapWatch heap;
	dWorldCollide(physics.world, physics.space, &contacts, near);
	CHECK(heap.Calls() == 0);
}

TEST_CASE("a woken object joins the running pass") {
	CollisionWorld physics;
	dxSpace* room = MakeRoom(physics.space, false);
	// A row of sleeping boxes, each touching the next, and an awake one at its end.
	std::vector<dxGeom*> row;
	for (int i = 0; i < 5; i++) {
		row.push_back(dCreateBox(room, 1, 1, 1));
		physics.AddBody(row[i], i * 0.9f, 0, 0, i == 0);
	}
	int pairs = 0;
	dWorldCollide(physics.world, physics.space, &pairs, [](void* data, dxGeom* geom1, dxGeom* geom2) {
		++*static_cast<int*>(data);
		for (dxGeom* geom : {geom1, geom2})
			if (!dBodyIsEnabled(geom->body))
				dBodyEnableInternal(geom->body, 1);
	});
	CHECK(pairs == 4);
	CHECK(dWorldGetActiveGeomCount(physics.world) == 5);
	CHECK(Collide(physics).size() == 4);
	for (dxGeom* geom : row)
		CHECK(!(geom->flags & GEOM_MOVE_LATER));
}

TEST_CASE("a body without end meets all others, and nothing else") {
	static constexpr float ENDLESS = 1e37f;
	for (int others = 0; others < 5; others++) { // four are compared at a time
		CAPTURE(others);
		CollisionWorld physics;
		physics.AddBody(dCreateBox(physics.space, ENDLESS, ENDLESS, ENDLESS), 0, 0, 0);
		for (int i = 0; i < others; i++)
			physics.AddBody(dCreateBox(physics.space, 1, 1, 1), float(i) * 10, 0, 0);
		CHECK(Collide(physics).size() == size_t(others));
	}
}

TEST_CASE("spaces meet each other in every combination") {
	for (int kinds = 0; kinds < 4; kinds++) {
		CAPTURE(kinds);
		CollisionWorld physics;
		dxSpace* one = MakeRoom(physics.space, kinds & 1);
		dxSpace* other = MakeRoom(physics.space, kinds & 2);
		std::vector<Pair> pairs;
		dSpaceCollide2(one, other, &pairs, Collect);
		CHECK(pairs.empty());
		for (int i = 0; i < 4; i++) {
			dGeomSetPosition(dCreateBox(one, 1, 1, 1), i * 3.0f, 0, 0);
			dGeomSetPosition(dCreateBox(other, 1, 1, 1), i * 3.0f + 1, 0, i);
		}
		// Touching on a face counts.
		dSpaceCollide2(one, other, &pairs, Collect);
		CHECK(pairs.size() == 2);
		pairs.clear();
		dSpaceCollide2(physics.space, physics.space, &pairs, Collect);
		CHECK(pairs == std::vector{Pair(physics.space->first, physics.space->first->next)});
	}
}

TEST_CASE("destroying a space leaves nothing that points at it") {
	for (bool tree : {false, true})
		for (int cleanup : {0, 1}) {
			CAPTURE(tree);
			CAPTURE(cleanup);
			CollisionWorld physics;
			i32 objects = g_pPhysicsRegistry->count;
			dxSpace* space = MakeRoom(physics.space, tree);
			dSpaceSetCleanup(space, cleanup);
			dxGeom* kept = dCreateBox(space, 1, 1, 1);
			dxGeom* other = dCreateBox(space, 1, 1, 1);
			kept->flags |= GEOM_OWNED;
			dSpaceDestroy(space);
			CHECK(dGeomGetSpace(kept) == nullptr);
			CHECK(g_pPhysicsRegistry->count == objects + (cleanup ? 1 : 2));
			if (!cleanup)
				CHECK(dGeomGetSpace(other) == nullptr);
			dSpaceAdd(physics.space, kept);
			kept->flags &= ~GEOM_OWNED;
		}
}

namespace {

std::string protocol;
bool reachable = true;

const dGeomClass LEVEL_CLASS = {
	.bytes = 8,
	.collider = [](i32) -> dColliderFn* { return nullptr; },
	.aabb = [](dxGeom* geom, dReal* aabb) { dAABBSetInfinite(geom, aabb); },
	.aabb_test =
		[](dxGeom*, dxGeom*, const dReal*) {
			protocol += "open ";
			return static_cast<i32>(reachable);
		},
	.pass_done = [] { protocol += "close "; },
};

} // namespace

TEST_CASE("a user class opens and closes its query around each space") {
	static const i32 class_number = dCreateGeomClass(LEVEL_CLASS);
	CollisionWorld physics;
	dxGeom* level = dCreateGeom(class_number);
	CHECK(*static_cast<u32*>(dGeomGetClassData(level)) == 0);
	dSpaceAdd(physics.space, level);
	dxSpace* room = dSimpleSpaceCreate(physics.space);
	// A body made of two groups of shapes.
	dxSpace* doll = dSimpleSpaceCreate(room);
	physics.world->gravity[1] = 0;
	dxBody* body = dBodyCreate(physics.world);
	for (int i = 0; i < 2; i++) {
		dxSpace* limb = dSimpleSpaceCreate(doll);
		dSpaceSetUserClassWhole(limb);
		dGeomSetBody(dCreateBox(limb, 1, 1, 1), body);
	}
	dBodySetActiveGeom(body, doll, 0);

	auto run = [&] {
		protocol.clear();
		dNearCallback* near = [](void* data, dxGeom* geom1, dxGeom* geom2) {
			if (dGeomEitherIsSpace(geom1, geom2))
				dSpaceCollide2(geom1, geom2, data, *static_cast<dNearCallback**>(data));
			else
				protocol += "pair ";
		};
		dWorldCollide(physics.world, physics.space, &near, near);
		return protocol;
	};
	CHECK(run() == "open open pair close open pair close close ");
	dSpaceSetUserClassFirst(doll);
	CHECK(run() == "open close open pair close open pair close ");
	reachable = false;
	CHECK(run() == "open ");
	reachable = true;
}
