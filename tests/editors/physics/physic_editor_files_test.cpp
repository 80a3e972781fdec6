#include <doctest/doctest.h>

#include "game/physics/files/physic_file.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/physics/files/physic_system_script.h"
#include "game/physics/world/physic_cvars.h"
#include "tests/editors/physics/editor_desk.h"
#include "tests/physics/world/physic_files.h"

static const std::string ARM =
	"modelx 5 " + ShapesText(7, BoxText({1, 2, 3}, {40, 50, 60}, 2) + SphereText(70) +
                                    "capsule { mass 1 px 0 py 0 pz 0 ay 10 ap 20 ar 30 length 80 radius 9 disabled true name \"bone\" }\n");

// The first body is turned, and the joint's axes aren't turned with it.
static const std::string SYSTEM =
	"zeroy 7 zeropitch 90 cfm 0.5 force 3 mass 80\n"
	"bodys { { number 0 px 1 py 2 pz 3 ay 0 ap 90 ar 0 filename \"arm\" mifname \"arm.mif\" name \"upper\" overforce 70 }\n"
	"{ number 1 px 0 py 0 pz 9 ay 0 ap 0 ar 0 filename \"arm\" parent 0 ground true gradualcollapse false ishead true } }\n"
	"joints { { anchorx 4 anchory 5 anchorz 6 axis1y 0 axis1p 30 axis1r 0 axis2y 90 axis2p 0 axis2r 0 type 4 body1 0 body2 1\n"
	"lostop1 30 fudge 0.25 erp 0.125 susp_cfm 2 } }\n";

static void CheckSystem(const PhysicSystemScript& system) {
	CHECK(system.zeroPosition.y == 7);
	CHECK(system.zeroAngles.heading == doctest::Approx(90));
	CHECK(system.cfm == 0.5f);
	CHECK(system.force == 3);
	CHECK(system.mass == 80);
	CHECK_FALSE(IsSet(system.erp));
	REQUIRE(system.bodyCount == 2);
	const PhysicSystemBody &upper = system.bodies[0], &lower = system.bodies[1];
	CHECK(upper.position.z == 3);
	CHECK(upper.angles.heading == doctest::Approx(90));
	CHECK(std::string(upper.mifname.text) == "arm.mif");
	CHECK(std::string(upper.name.text) == "upper");
	CHECK(upper.overforce == 70);
	CHECK(upper.parent == -1);
	CHECK(lower.parent == 0);
	CHECK(lower.ground);
	CHECK_FALSE(lower.gradualcollapse);
	CHECK(lower.ishead);
	REQUIRE(system.jointCount == 1);
	const PhysicJointDesc& joint = system.joints[0].desc;
	CHECK(joint.anchor.z == 6);
	CHECK(joint.type == 4);
	CHECK(joint.body2 == 1);
	CHECK(joint.axis1.heading == doctest::Approx(30));
	CHECK(joint.axis2.elevation == doctest::Approx(90));
	CHECK(joint.lostop1 == 30);
	CHECK(joint.histop1 == NO_STOP);
	CHECK(joint.fudge == 0.25f);
	CHECK(joint.erp == 0.125f);
	CHECK(joint.susp_cfm == 2);
	CHECK_FALSE(IsSet(joint.force));
}

static void CheckArm(const PhysicCompositeScript& arm) {
	CHECK(arm.modelOffset.x == 5);
	CHECK(arm.mass == 7);
	REQUIRE(arm.objectCount == 3);
	CHECK(arm.objects[0]->size3 == 60);
	CHECK(arm.objects[0]->mass == 2);
	CHECK(arm.objects[1]->size1 == 70);
	CHECK(arm.objects[2]->size2 == 9);
	CHECK(arm.objects[2]->angles.roll == 30);
	CHECK(arm.objects[2]->disabled);
	CHECK(std::string(arm.objects[2]->name.text) == "bone");
}

TEST_CASE("the editor writes the same file that it has read") {
	TestFolder folder;
	TestGame host;
	folder.Write("arm.cph", ARM);
	folder.Write("man.psy", SYSTEM);
	const auto editor = std::make_unique<CPhysicEditor>();
	REQUIRE(editor->LoadSystem("man"));
	CHECK(editor->joints.Get(0)->desc.axis1.heading == doctest::Approx(30)); // as in the game
	editor->SaveSystem("copy", false, true);
	PhysicSystemScript copy;
	REQUIRE_MESSAGE(PhysicScript::LoadSystem(copy, "copy.psy"), host.Lines());
	CheckSystem(copy);
	CheckArm(copy.bodies[0].contents);

	const std::string text = folder.Read("copy.psy");
	for (const char* piece :
	     {"//\n//Physic system script, generated automatically\n//\n\nzerox 0.000000\nzeroy 7.000000\n",
	      "0.000000\n\ncfm 0.5000000000\nforce 3.0000000000\nmass 80.000000\n\nbodys 2\n{\n\t{\n\t\tnumber 0\n\t\tpx 1.000000\n",
	      "\t\tfilename \"arm\"\n\t\tground false\n\t\tgradualcollapse true\n\t\tisbody false\n\t\tishead false\n\t\toverforce 70.000000\n",
	      "\t\tcontents\n\t\t{\n\n\t\t\tmodelx 5.000000\n\t\t\tmodely 0.000000\n\t\t\tmodelz 0.000000\n\n\t\t\tmass 7.000000\n\n"
	      "\t\t\tobjects 3\n\t\t\t{\n\t\t\t\tbox\n\t\t\t\t{\n\t\t\t\t\tmass 2.000000\n",
	      "}\n\njoints 1\n{\n\t{\n\t\t//number 0\n\t\tanchorx 4.000000\n",
	      "\t\tlostop1 30.000000\n\t\tfudge 0.2500000000\n\t\terp 0.1250000000\n\t\tsusp_cfm 2.0000000000\n\t\ttype 4\n\t\tbody1 0\n"}) {
		CAPTURE(std::string(piece));
		CHECK(text.find(piece) != text.npos);
	}

	// Shapes in a file of their own, and a mass that the designer chooses.
	game_physic_editor_mass.Record()->SetFloat(11);
	editor->currentBody = 0;
	editor->SaveBody("leg");
	game_physic_editor_mass.Record()->SetFloat(1);
	PhysicCompositeScript leg;
	REQUIRE(PhysicScript::LoadComposite(leg, "leg.cph"));
	CHECK(leg.mass == 11);
	CHECK(leg.objectCount == 3);
}

TEST_CASE_FIXTURE(EditorDesk, "a system stays as it is while its bodies are looked at") {
	TestFolder folder;
	folder.Write("arm.cph", ARM);
	folder.Write("man.psy", SYSTEM);
	REQUIRE(editor->LoadSystem("man"));
	Press({KEY_TAB}, 2);
	editor->SaveSystem("before", false, true);
	Press({}, 1000);
	editor->SaveSystem("after", false, true);
	CHECK(folder.Read("after.psy") == folder.Read("before.psy"));
	PhysicSystemScript after;
	REQUIRE(PhysicScript::LoadSystem(after, "after.psy"));
	CheckSystem(after);
}

TEST_CASE("the cache writes its systems again") {
	TestFolder folder;
	TestGame game;
	folder.Write("arm.cph", ARM);
	folder.Write("man.psy", SYSTEM);
	REQUIRE(g_pPhysicLoaderCache->LoadSystem("man"));
	game.host.commands.Run(-1, "physic_resaveall_systems");
	CHECK(game.Printed("Resaving system 'man'"));
	g_pPhysicLoaderCache->Clear();
	CHECK(folder.Read("man.psy").starts_with("//\n//Physic system script"));
	const PhysicSystemScript* system = g_pPhysicLoaderCache->LoadSystem("man");
	REQUIRE(system);
	CheckSystem(*system);
	CheckArm(system->bodies[1].contents);
	g_pPhysicLoaderCache->Clear();

	// By hand, and all in one file.
	game.host.commands.Run(-1, "physic_loadsystem man");
	game.host.commands.Run(-1, "physic_savesystem whole one_file");
	PhysicSystemScript whole;
	REQUIRE(PhysicScript::LoadSystem(whole, "whole.psy"));
	CheckSystem(whole);
	CheckArm(whole.bodies[0].contents);
}

TEST_CASE("bodies with gaps, and joints without bodies") {
	TestFolder folder;
	TestGame host;
	const auto editor = std::make_unique<CPhysicEditor>();
	const std::string bodies =
		BodyText(0, "a", {}, "contents { }") + BodyText(2, "b", {}, "parent 1 contents { }") + BodyText(5, "c_lo", {}, "contents { }");
	folder.Write("gaps.psy", SystemText(bodies, JointText(2, 5) + JointText(7, 0)));
	REQUIRE(editor->LoadSystem("gaps"));
	CHECK(editor->bodies.GetCount() == 3);
	for (i32 i = 0; i < 7; i++) {
		CHECK(editor->bodies.IsUsed(i) == (i == 0 || i == 2 || i == 5));
	}
	CHECK(host.Printed("Warning: unknow parent id 1"));
	CHECK(host.Printed("Warning: JOINT 1 - body1 not exist"));
	editor->SaveSystem("dense", false, true);
	PhysicSystemScript dense;
	REQUIRE(PhysicScript::LoadSystem(dense, "dense.psy"));
	CHECK(dense.joints[0].desc.body1 == 1);
	CHECK(dense.joints[0].desc.body2 == 2);
	CHECK(dense.joints[1].desc.body1 == -1);
	CHECK(folder.Read("dense.psy").find("\t\t// bad joint\n") != std::string::npos);

	folder.Write("other.psy", SystemText(BodyText(0, "c", {}) + BodyText(1, "b_lo", {}), JointText(1, 0, {9, 9, 9}, "type 2 lostop1 15")));
	editor->MergeJoints("other");
	const PhysicJointDesc& merged = editor->joints.Get(0)->desc;
	CHECK(merged.type == 2);
	CHECK(merged.lostop1 == 15);
	CHECK(merged.anchor.x == 0);
	CHECK(merged.body1 == 2);

	folder.Write("down.psy", SystemText(BodyText(1, "a", {}) + BodyText(0, "b", {}), ""));
	CHECK_FALSE(editor->LoadSystem("down"));
	CHECK(host.Printed("Load physic system error: body limit exceed"));
	CHECK(editor->bodies.GetCount() == 1);
}

TEST_CASE("a file that wasn't read whole isn't written over") {
	TestFolder folder;
	TestGame game;
	std::string boxes;
	for (i32 i = 0; i < 70; i++) {
		boxes += BoxText({f32(i), 0, 0}, {1, 1, 1});
	}
	const std::string big = ShapesText(1, boxes), misspelt = "mas 5 " + ShapesText(1, SphereText(9));
	const std::string embedding = SystemText(BodyText(0, "whole", {}, "contents { " + big + " }"), "");
	folder.Write("big.cph", big);
	folder.Write("misspelt.cph", misspelt);
	folder.Write("embedding.psy", embedding);
	folder.Write("separate.psy", SystemText(BodyText(0, "big", {}) + BodyText(1, "misspelt", {}), ""));
	for (const char* name : {"embedding", "separate"}) {
		REQUIRE(g_pPhysicLoaderCache->LoadSystem(name));
	}
	REQUIRE(g_pPhysicLoaderCache->LoadObject("big"));
	const auto run = [&](const char* line) { game.host.commands.Run(-1, line); };
	run("physic_resaveall_systems");
	run("physic_resaveall_composites");
	g_pPhysicLoaderCache->Clear();
	CHECK(folder.Read("big.cph") == big);
	CHECK(folder.Read("misspelt.cph") == misspelt);
	CHECK(folder.Read("embedding.psy") == embedding);
	for (const char* message : {"Warning: not all shapes of 'misspelt' are here", "File 'big.cph' wasn't read whole and stays as it is",
	                            "File 'misspelt.cph' wasn't read whole", "ERROR. File 'embedding.psy' wasn't read whole"}) {
		CHECK_MESSAGE(game.Printed(message), message);
	}

	// In a single file they keep their own shape files, and are complete again when the game reads it.
	run("physic_loadsystem separate");
	run("physic_savesystem one one_file");
	PhysicSystemScript one;
	REQUIRE(PhysicScript::LoadSystem(one, "one.psy"));
	REQUIRE(one.bodyCount == 2);
	CHECK(PhysicScript::LoadContents(one.bodies[0]));
	CHECK(one.bodies[0].contents.objectCount == 70);

	// Only a request for this very file gets the editor's version.
	run("physic_editor_clear");
	run("physic_loadbody big");
	run("physic_savebody");
	PhysicCompositeScript cut;
	REQUIRE(PhysicScript::LoadComposite(cut, "big.cph"));
	CHECK(cut.objectCount == 64);
}

TEST_CASE("bodies that have no file yet keep their shapes in that of the system") {
	TestFolder folder;
	TestHost host;
	const auto editor = std::make_unique<CPhysicEditor>();
	for (f32 size : {10.0f, 20.0f}) {
		editor->NewBody();
		editor->bodies.Get(editor->currentBody)->SetFromBox({size, size, size}, IDENTITY_MATRIX);
	}
	editor->SaveSystem("new", true, false);
	REQUIRE(editor->LoadSystem("new"));
	CHECK(editor->bodies.Get(0)->items.Get(0)->sizes[0] == 10);
	CHECK(editor->bodies.Get(1)->items.Get(0)->sizes[0] == 20);
	editor->SaveBody(nullptr);
	CHECK(host.Printed("ERROR. Cant open file '' for writing"));
	CHECK_FALSE(folder.Has(".cph"));
}
