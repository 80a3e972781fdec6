#include <doctest/doctest.h>

#include <string>

#include "engine/math/box.h"
#include "engine/math/quaternion.h"
#include "game/physics/files/physic_file.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/systems/physic_primitive.h"
#include "game/physics/world/physic_cvars.h"
#include "tests/support/test_host.h"

static std::string Body(i32 number, const std::string& file, const std::string& more = "") {
	return "{ number " + std::to_string(number) + " px 0 py 0 pz 0 ay 0 ap 0 ar 0 filename \"" + file + "\" " + more + " }\n";
}

static std::string Joint(i32 body1, i32 body2, const std::string& more = "") {
	return "{ anchorx 0 anchory 0 anchorz 0 axis1y 0 axis1p 0 axis1r 0 type 1 body1 " + std::to_string(body1) + " body2 " +
	       std::to_string(body2) + " " + more + " }\n";
}

static std::string Ball(f32 mass) {
	return "mass " + std::to_string(mass) + " objects { sphere { mass 1 px 0 py 0 pz 0 radius 100 } }\n";
}

TEST_CASE("mistakes in a physics file are reported by name") {
	TestHost host;
	TestFolder folder;
	const std::string two = Body(0, "a") + Body(1, "b");
	const struct {
		std::string text;
		const char* error;
	} cases[] = {
		{"bodys 0 { } joints 0 { }", ""},
		{"bodys 0 { }", "NecessaryFieldNotLoaded"},
		{"bodys { " + two + " } joints { }", ""},
		{"bodys 3 { " + two + " } joints { }", "ArrayCountGreatRealBlocksCount"},
		{"bodys 1 { " + two + " } joints { }", "AnyTextAfterArrayBlocks"},
		{"bodys -1 { } joints { }", "BadArrayCount"},
		{"bodys { } joints { } mass 1 mass 2", "FieldAlreadyLoaded"},
		{"bodys { } joints { } mas 1", "UnknowKeyWord"},
		{"bodys { } joints { } mass 1x", "KeyWordWithoutFloatValue"},
		{"bodys { " + Body(0, "a", "ground 1") + " } joints { }", "BadBoolValue"},
		{"bodys { " + Body(0, "a", "parent two") + " } joints { }", "KeyWordWithoutIntegerValue"},
		{"bodys { " + Body(0, "a", "name b") + " } joints { }", "BadString"},
		{"bodys { " + Body(0, "http://a") + " } joints { }", "IncompleteString"},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.text);
		host.recorder.Clear();
		folder.Write("some.psy", entry.text);
		PhysicSystemScript system;
		CHECK(PhysicScript::LoadSystem(system, "some.psy") == !*entry.error);
		if (*entry.error) {
			CHECK(host.Printed(("Parse system physic script error, type " + std::string(entry.error) + "; keyword ").c_str()));
		}
	}
	PhysicCompositeScript shapes;
	CHECK_FALSE(PhysicScript::LoadComposite(shapes, "none.cph"));
	CHECK(host.Printed("DEZOZUDER: composite physic script file 'none.cph' not found"));
}

TEST_CASE("a level reads each physics file once") {
	TestFolder folder;
	TestGame host;
	CPhysicLoaderCache cache;

	// A failure isn't remembered.
	CHECK_FALSE(cache.LoadObject("ball"));
	CHECK(host.Printed("Cant load physic object from file 'ball.cph'"));
	folder.Write("ball.cph", Ball(2));
	PhysicCompositeScript* ball = cache.LoadObject("ball");
	REQUIRE(ball);
	folder.Write("ball.cph", Ball(3));
	CHECK(cache.LoadObject("ball") == ball);
	CHECK(ball->mass == 2);
	cache.Clear();
	REQUIRE(cache.LoadObject("ball"));
	CHECK(cache.LoadObject("ball")->mass == 3);

	// The same file as a plain system and as a ragdoll's.
	const std::string text = "cfm 0.5 fudge 0.25 bodys { " + Body(0, "ball", "contents { " + Ball(7) + " }") + Body(1, "ball") +
	                         Body(2, "gone") + " } joints { " + Joint(0, 1) + Joint(0, 1, "cfm 0.125") + " }";
	folder.Write("pair.psy", text);
	folder.Write("scripts/_ragdolls/man.psy", text);
	const PhysicSystemScript* pair = cache.LoadSystem("pair");
	REQUIRE(pair);
	CHECK(pair->bodies[0].contents.mass == 7);
	CHECK(pair->bodies[1].contents.mass == 3);
	CHECK(pair->bodies[2].contents.objectCount == 0);
	CHECK(host.Printed("Can't load cph-file 'gone.cph'"));
	CHECK_FALSE(IsSet(pair->joints[0].desc.cfm));
	const PhysicSystemScript* man = cache.LoadRagdollSystem("man");
	REQUIRE(man);
	CHECK(man->joints[0].desc.cfm == 0.5f);
	CHECK(man->joints[0].desc.fudge == 0.25f);
	CHECK_FALSE(IsSet(man->joints[0].desc.force));
	CHECK(man->joints[1].desc.cfm == 0.125f);

	// Designers let the separate files win while they change them.
	cache.Clear();
	game_physic_force_load_cph.Record()->SetInt(1);
	CHECK(cache.LoadSystem("pair")->bodies[0].contents.mass == 3);
	CHECK(cache.LoadRagdollSystem("man")->bodies[0].contents.mass == 7);
	game_physic_force_load_cph.Record()->SetInt(0);

	host.recorder.Clear();
	cache.PrintAll();
	CHECK(host.Printed("System 'pair'"));
	CHECK(host.Printed("System 'man'"));
}

TEST_CASE("the next level reads its physics files afresh") {
	TestFolder folder;
	TestGame game;
	folder.Write("levels/a/a.map", "room a\nvolume 0 0 0  1000 1000 1000\n");
	folder.Write("ball.cph", Ball(2));
	REQUIRE(game.host.StartLevel("a") == "");
	REQUIRE(g_pPhysicLoaderCache->LoadObject("ball"));
	folder.Write("ball.cph", Ball(3));
	game.host.EndLevel();
	REQUIRE(game.host.StartLevel("a") == "");
	CHECK(g_pPhysicLoaderCache->LoadObject("ball")->mass == 3);
}

TEST_CASE("joints are found by the files of their bodies") {
	TestHost host;
	PhysicSystemScript system;
	system.Parse(
		("bodys { " + Body(4, "arm_lo") + Body(2, "hand") + " } joints { " + Joint(4, 9) + Joint(2, 4) + Joint(4, 2) + " }").c_str());
	CHECK(system.FindJointByBodyFiles("arm", "hand_lo") == 2);
	CHECK(system.FindJointByBodyFiles("hand", "arm") == 1);
	CHECK(system.FindJointByBodyFiles("arm", "foot") == -1);
}

TEST_CASE("boxes and capsules round single shapes") {
	const struct {
		f32 sizes[3];
		bool fits;
		f32 radius, length;
		QVec3 axis; // where the capsule's z axis points
	} cases[] = {
		{{10, 4, 2}, true, 2, 6, {1, 0, 0}}, {{2, 9, 3}, true, 1.5f, 6, {0, 1, 0}}, {{2, 2, 8}, true, 1, 6, {0, 0, 1}},
		{{3, 2, 2}, false, 0, 0, {}},        {{8, 8, 2}, false, 0, 0, {}},
	};
	for (const auto& entry : cases) {
		CAPTURE(entry.sizes[0]);
		f32 radius = 0, length = 0;
		QQuaternion turn;
		CHECK(PhysicFitCapsuleToBox(entry.sizes, radius, length, turn) == entry.fits);
		CHECK(radius == entry.radius);
		CHECK(length == entry.length);
		if (entry.fits) {
			const QVec3 axis = RotateVector({0, 0, 1}, QuaternionToMatrix(turn));
			CHECK(std::fabs(Dot(axis, entry.axis)) == doctest::Approx(1));
		}
	}

	PhysicCompositeBox box;
	box.size1 = 2, box.size2 = 4, box.size3 = 6;
	BBox bounds = EMPTY_BOX;
	PhysicPrimitiveAddToBox(bounds, box);
	CHECK(BBoxEquals(bounds, {{-2, -4, -6}, {2, 4, 6}}));
	PhysicCompositeCapsule capsule;
	capsule.size1 = 10, capsule.size2 = 1;
	capsule.position = {100, 0, 0};
	PhysicPrimitiveAddToBox(bounds, capsule);
	CHECK(BBoxEquals(bounds, {{-2, -4, -6}, {101, 4, 6}}));
}
