#include <doctest/doctest.h>

#include <cstring>
#include <string>
#include <vector>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint_hinge.h"
#include "game/physics/library/step/step.h"
#include "tests/physics/library/physics_world.h"

using namespace physics;

namespace {

using Bytes = std::vector<unsigned char>;

Bytes save(int which) {
	void* buffer = nullptr;
	i32 size = 0;
	CHECK(dSerializeSave(&buffer, &size, which) == 1);
	CHECK(std::string(dSerializeGetContext()) == "");
	auto* bytes = static_cast<unsigned char*>(buffer);
	Bytes saved(bytes, bytes + size);
	dSerializeFree(buffer);
	return saved;
}

bool load(const Bytes& bytes, int which) {
	return dSerializeLoad(bytes.data(), static_cast<i32>(bytes.size()), which) == 1;
}

dxWorld* loaded_world() {
	return dynamic_cast<dxWorld*>(g_pPhysicsRegistry->first);
}

dxBody* find(dxWorld* world, dReal x) {
	dxBody* body = world->firstbody;
	while (body && body->pos[0] != x)
		body = body->next;
	REQUIRE(body);
	return body;
}

// Ids of the game's user data are the numbers themselves, except that 13 is forgotten.
void use_number_ids() {
	dGameHooks hooks;
	hooks.userDataToId = [](void* data) { return data ? static_cast<i32>(reinterpret_cast<intptr_t>(data)) : -1; };
	hooks.idToUserData = [](i32 id) { return id == -1 || id == 13 ? nullptr : reinterpret_cast<void*>(intptr_t(id)); };
	dSetGameHooks(hooks);
}

void fill_with_bodies(dxWorld* world) {
	dWorldSetGravity(world, 0, -9.8f, 0);
	dxBody* bodies[5];
	for (int i = 0; i < 5; i++) {
		bodies[i] = dBodyCreate(world);
		dBodySetPosition(bodies[i], static_cast<dReal>(i + 1), 2, 3);
		dBodySetLinearVel(bodies[i], 1, 0, static_cast<dReal>(i));
	}
	dBodySetName(bodies[1], "");
	dBodySetName(bodies[2], "crate");
	dBodyDisable(bodies[0]);
	dBodyFreeze(bodies[1]);
	dBodyAttach(bodies[2], bodies[3], 7);
	const dVector3 gravity = {0, 1, 0, 0};
	dBodySetGravity(bodies[4], gravity);
	dBodySetData(bodies[3], reinterpret_cast<void*>(12));
	dBodySetData(bodies[4], reinterpret_cast<void*>(13));
}

} // namespace

TEST_CASE("five bodies come back as they were saved") {
	use_number_ids();
	Bytes first, plain, game;
	{
		PhysicsWorld physics;
		fill_with_bodies(physics.world);
		physics.world->firstbody->lvel[1] = 1e-21f;
		physics.world->firstbody->q[1] = -0.0f;
		first = save(1);
		CHECK(physics.world->firstbody->lvel[1] == 0);
		plain = save(1);
		game = save(2);
	}
	// Tiny speeds and negative zeros are cleaned before they are written.
	CHECK(first == plain);

	PhysicsMemory memory;
	REQUIRE(load(plain, 1));
	dxWorld* world = loaded_world();
	REQUIRE(world);
	CHECK(find(world, 4)->userdata == nullptr);
	REQUIRE(load(game, 2));
	CHECK(world->nb == 5);
	std::string order;
	for (dxBody* body = world->firstbody; body; body = body->next)
		order += std::to_string(static_cast<int>(body->pos[0]));
	CHECK(order == "54321");
	CHECK(!dBodyIsEnabled(find(world, 1)));
	CHECK(dBodyIsFrozen(find(world, 2)));
	CHECK(find(world, 1)->name == nullptr);
	REQUIRE(find(world, 2)->name);
	CHECK(std::string(find(world, 2)->name) == "");
	CHECK(std::string(dBodyGetName(find(world, 3))) == "crate");
	CHECK(dBodyGetAttachedTo(find(world, 3)) == find(world, 4));
	CHECK(find(world, 4)->attached_list == find(world, 3));
	CHECK(find(world, 3)->attach_info->strength == 7);
	CHECK(find(world, 4)->gravity == world->gravity);
	CHECK(find(world, 5)->gravity[1] == 1);
	CHECK(find(world, 4)->userdata == reinterpret_cast<void*>(12));
	CHECK(find(world, 5)->userdata == nullptr);

	// The last stage may be loaded again.
	const dVector3 sideways = {9, 0, 0, 0};
	dBodySetGravity(find(world, 4), sideways);
	REQUIRE(load(game, 2));
	CHECK(find(world, 4)->gravity == world->gravity);

	dBodySetData(find(world, 5), reinterpret_cast<void*>(13));
	CHECK(save(1) == plain);
	CHECK(save(2) == game);
	// Destroying and making bodies finds every link in place.
	dWorldCheck(world);
	dBodyDestroy(find(world, 4));
	dBodyEnable(dBodyCreate(world));
	dWorldCheck(world);
	dSetGameHooks({});
}

TEST_CASE("an empty registry is saved as its end mark alone") {
	PhysicsMemory memory;
	CHECK(save(1) == Bytes{'S', 'T', 'O', 'P'});
	CHECK(save(2).empty());
	CHECK(load({'S', 'T', 'O', 'P'}, 1));
}

TEST_CASE("the records keep their form") {
	PhysicsWorld physics;
	dxBody* body = dBodyCreate(physics.world);
	dBodySetName(body, "crate");
	Bytes bytes = save(1);
	// The world, its template "world", the body.
	CHECK(std::memcmp(bytes.data(), "POBJ\3\7\0\0\0dxWorld\0WRD\0\5\1\0\0\0\5\0\0\0\0\16\20\0\0\0", 36) == 0);
	const std::string text(bytes.begin(), bytes.end());
	const std::string head("POBJ\3\6\0\0\0dxBody\0BD\0\5\0\0\0\0\4\0\0\0\0\10\0\0\200\77\17\20\0\0\0", 39);
	size_t at = text.find(head);
	REQUIRE(at != std::string::npos);
	// Stage 1 of a body: 3 of the mark, tag, flags, mass 79, then the atoms up to the radius.
	size_t end = text.find("STOP", at);
	CHECK(end - at == 16 + 3 + 5 + 5 + 79 + 53 + 5 + 21 + 21 + 53 + 5 * 21 + 5 + 10 + 2 * (21 + 21 + 5) + 11 + 5);
	CHECK(save(2) == Bytes{'W', 'R', 'D', 0, 'B', 'D', 0, 22, 255, 255, 255, 255, 'G', 'R', 'V', 0, 5, 1, 0, 0, 0});
}

TEST_CASE("a failed load names the mistake") {
	Bytes bytes;
	{
		PhysicsWorld physics;
		dBodyCreate(physics.world);
		bytes = save(1);
		CHECK(!load(bytes, 1)); // the world is there already
	}
	auto error_after = [&](const char* from, const char* to) {
		Bytes changed = bytes;
		std::string text(bytes.begin(), bytes.end());
		std::memcpy(changed.data() + text.find(from), to, std::strlen(to));
		PhysicsMemory memory;
		CHECK(!load(changed, 1));
		return std::string(dSerializeGetContext());
	};
	CHECK(error_after("dxBody", "dxbody").find("create_object fail: Attempt to create unknown object name 'dxbody'") != std::string::npos);
	CHECK(error_after("BD", "BX").find("Mark inconsistent. Must be 'BD', presented 'BX'") != std::string::npos);
	CHECK(error_after("POBJ", "POBX").rfind("Physic serialize error occured!\nSerializeHeader fail: Bad object", 0) == 0);
	CHECK(error_after("STOP", "PO").find("Bad object signature") != std::string::npos);
}

namespace {

// A breakable pair of boxes on one body, joined to another.
void add_construction(dxWorld* world, dxSpace* space, dxBody* other) {
	dxBody* body = dBodyCreate(world);
	dBodySetPosition(body, 20, 2, 3);
	dxSpace* parts = dConstructionCreateNode(world, body, space);
	dxGeom* boxes[2];
	for (dxGeom*& box : boxes) {
		box = dCreateBox(parts, 1, 1, 1);
		dGeomSetBody(box, body);
		dBodyConstructionAddPart(body, box, 0, 4, 100);
	}
	dGeomConstructionSetLinks(boxes[0], &boxes[1], 1);
	dGeomConstructionSetLinks(boxes[1], &boxes[0], 1);
	dxJoint* joint = dJointCreateHinge(world, nullptr);
	dJointAttach(joint, body, other);
	dGeomConstructionRegisterJoints(boxes[0], &joint, 1);
	dBodySetActiveGeom(body, parts, 0);
}

// Bodies of boxes and a sphere, chained by hinges, in nested spaces, and a construction.
void fill_with_everything(dxWorld* world) {
	fill_with_bodies(world);
	dxSpace* space = dSimpleSpaceCreate(nullptr);
	dxSpace* inner = dSimpleSpaceCreate(space);
	dxBody* previous = nullptr;
	for (dxBody* body = world->firstbody; body; body = body->next) {
		dxGeom* geom = body->next ? dCreateBox(inner, 0.5f, 0.5f, 0.5f) : dCreateSphere(space, 0.5f);
		dGeomSetBody(geom, body);
		dBodySetActiveGeom(body, geom, 0);
		if (previous) {
			dxJoint* joint = dJointCreateHinge(world, nullptr);
			dJointAttach(joint, previous, body);
		}
		previous = body;
	}
	add_construction(world, space, previous);
}

void near_callback(void*, dxGeom*, dxGeom*) {}

// Loads a state and, if it is accepted, plays and saves it. Returns whether both loads succeeded.
bool try_state(const Bytes& plain, const Bytes& game) {
	PhysicsMemory memory;
	if (!load(plain, 1)) {
		CHECK(dSerializeGetContext()[0] != 0);
		return false;
	}
	bool whole = load(game, 2);
	CHECK(whole == !dSerializeGetContext()[0]);
	dxWorld* world = loaded_world();
	REQUIRE(world);
	dxSpace* space = nullptr;
	for (dxSerializable* object = g_pPhysicsRegistry->first; object && !space; object = object->registry_next)
		space = dynamic_cast<dxSpace*>(object);
	for (int i = 0; i < 3; i++) {
		dWorldBeginStep(world, 0.01f, i, 10u * i);
		dWorldCollide(world, space, nullptr, near_callback);
		dWorldStepFast1(world, 0.01f, 2);
		dWorldUpdateConstructions(world);
	}
	save(1);
	while (world->firstbody)
		dBodyDestroy(world->firstbody);
	return whole;
}

} // namespace

TEST_CASE("a damaged state is refused or harmless") {
	Bytes plain, game;
	{
		PhysicsWorld physics;
		fill_with_everything(physics.world);
		plain = save(1);
		game = save(2);
	}
	REQUIRE(try_state(plain, game));
	for (size_t at = 0; at < plain.size(); at += 50) {
		CAPTURE(at);
		{
			PhysicsMemory memory;
			CHECK(!load(Bytes(plain.begin(), plain.begin() + static_cast<long>(at)), 1));
			CHECK(dSerializeGetContext()[0] != 0);
		}
		for (unsigned char change : {0x01, 0x80, 0xFF}) {
			Bytes changed = plain;
			changed[at] ^= change;
			try_state(changed, game);
		}
	}
	for (size_t at = 0; at < game.size(); at += 7) {
		CAPTURE(at);
		Bytes changed = game;
		changed[at] ^= 0xFF;
		try_state(plain, changed);
		changed.resize(at);
		try_state(plain, changed);
	}
	// Nothing of all that stays behind.
	CHECK(try_state(plain, game));
}
