// Geoms and spaces in saved states.
#include "game/physics/library/collision/collision.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "game/physics/library/state/state_stream.h"
#include "tests/physics/library/collision_world.h"

#include <doctest/doctest.h>

#include <string>
#include <vector>

using namespace physics;

namespace {

using Bytes = std::vector<unsigned char>;

Bytes Save() {
	void* buffer = nullptr;
	i32 size = 0;
	REQUIRE_MESSAGE(dSerializeSave(&buffer, &size, 1) == 1, dSerializeGetContext());
	auto* bytes = static_cast<unsigned char*>(buffer);
	Bytes saved(bytes, bytes + size);
	dSerializeFree(buffer);
	return saved;
}

bool Load(const Bytes& bytes) {
	return dSerializeLoad(bytes.data(), static_cast<i32>(bytes.size()), 1) == 1;
}

// A room of each kind with sleeping shapes, and awake ones among them.
void Fill(CollisionWorld& physics) {
	const dReal centre[3] = {}, extents[3] = {8, 8, 8};
	dxSpace* rooms[] = {dSimpleSpaceCreate(physics.space), dQuadTreeSpaceCreate(physics.space, centre, extents, 1)};
	for (dxSpace* room : rooms) {
		dxGeom* sphere = dCreateSphere(room, 1);
		physics.AddBody(sphere, 1, 0, 1, false);
		dGeomEnableContactCallback(sphere, 0.25f);
		dxGeom* transform = dCreateGeomTransform(room);
		dxGeom* child = dCreateBox(nullptr, 1, 2, 3);
		dGeomSetPosition(child, 0, 1, 0);
		dGeomTransformSetGeom(transform, child);
		dGeomTransformSetCleanup(transform, 1);
		physics.AddBody(transform, 1, 0, 2);
		dGeomSetTempDisabled(transform, physics.world, sphere);
		dGeomSetPosition(dCreateCCylinder(room, 0.5f, 2), -5, 0, -5);
	}
}

int Pairs(dxWorld* world, dxSpace* space) {
	int pairs = 0;
	dWorldBeginStep(world, 0.01f, 0, 0);
	dWorldCollide(world, space, &pairs, [](void* data, dxGeom*, dxGeom*) { ++*static_cast<int*>(data); });
	return pairs;
}

template <class T>
T* Find() {
	for (dxSerializable* object = g_pPhysicsRegistry->first; object; object = object->registry_next)
		if (T* found = dynamic_cast<T*>(object))
			return found;
	return nullptr;
}

} // namespace

TEST_CASE("loaded spaces collide as the saved ones did") {
	Bytes saved;
	int pairs;
	{
		CollisionWorld physics;
		Fill(physics);
		pairs = Pairs(physics.world, physics.space);
		CHECK(pairs == 5);
		saved = Save();
	}
	PhysicsMemory memory;
	REQUIRE_MESSAGE(Load(saved), dSerializeGetContext());
	CHECK(Save() == saved);
	dxWorld* world = Find<dxWorld>();
	dxSpace* space = Find<dxSpace>();
	dxGeomTransform* transform = Find<dxGeomTransform>();
	CHECK(dGeomCheckTempDisabled(transform, world->step_count + 3));
	CHECK(Find<dxSphere>()->ground->threshold == 0.25f);
	CHECK(Pairs(world, space) == pairs);

	auto* tree = Find<dxQuadTreeSpace>();
	dxGeom* capsule = nullptr;
	for (i32 i = 0; i < tree->block_count; i++)
		for (dxGeom* geom = tree->blocks[i].First; geom; geom = geom->next)
			if (geom->type == dCCylinderClass)
				capsule = geom;
	REQUIRE(capsule);
	dGeomSetPosition(capsule, 1, 0, 2);
	CHECK(Pairs(world, space) == pairs + 2);
	dSpaceDestroy(space);
	CHECK(!Find<dxGeom>());
	dWorldCheck(world);
}

TEST_CASE("damaged spaces are refused or harmless") {
	Bytes saved;
	{
		CollisionWorld physics;
		Fill(physics);
		saved = Save();
	}
	int loaded = 0;
	for (size_t at = 0; at < saved.size(); at += 3) {
		CAPTURE(at);
		Bytes changed = saved;
		changed[at] ^= at % 2 ? 0x01 : 0x0F;
		PhysicsMemory memory;
		if (!Load(changed)) {
			CHECK(dSerializeGetContext()[0]);
			continue;
		}
		loaded++;
		dxSpace* space = Find<dxSpace>();
		for (int i = 0; i < 2; i++) {
			Pairs(Find<dxWorld>(), space);
			for (dxBody* body = Find<dxWorld>()->firstbody; body; body = body->next)
				dBodySetPosition(body, 3, 0, 3);
		}
		dSpaceDestroy(space);
	}
	CHECK(loaded > 100);
}
