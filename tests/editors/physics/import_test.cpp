#include <doctest/doctest.h>

#include "tests/editors/physics/editor_desk.h"
#include "tests/physics/world/physic_files.h"

static std::string BoneText(i32 parent, const std::string& name, const std::string& more, const char* pos = "pos 10 0 0") {
	return "Bone 0 " + std::to_string(parent) + " \"" + name + "\"\nmrot 1 0 0 0 1 0 0 0 1\n" + pos + "\n" + more;
}

static const std::string BOX = "min 0 0 0\nmax 40 20 60\n";

TEST_CASE_FIXTURE(EditorDesk, "a skeleton becomes boxes on ball joints") {
	TestFolder folder;
	folder.Write("arm.txt", "numBones 3\n" + BoneText(-1, "upper arm", BOX) + BoneText(0, "h\xC3\xA4nd", BOX, "pos 100 0 0") +
	                            BoneText(5, "loose", BOX));
	editor->ImportRagdoll("arm.txt");
	REQUIRE(editor->bodies.GetCount() == 3);
	CHECK(editor->currentBody == -1);
	const CPhysicEditorBody &arm = *editor->bodies.Get(0), &hand = *editor->bodies.Get(1);
	CHECK(std::string(arm.fileName.text) == "upper_arm");
	CHECK(std::string(hand.fileName.text) == "h__nd");
	CheckAt(MatrixGetTranslation(arm.matrix), {30, 10, 30});
	CHECK(arm.items.Get(0)->sizes[2] == 60);
	CHECK(hand.parent == 0);
	REQUIRE(editor->joints.GetCount() == 1);
	const PhysicJointDesc& joint = editor->joints.Get(0)->desc;
	CHECK(joint.type == PJT_BALL);
	CheckAt(joint.anchor, {100, 0, 0});
	CHECK(joint.body1 == 1);
	CHECK(joint.body2 == 0);

	editor->SaveSystem("saved", false, true);
	REQUIRE(editor->LoadSystem("saved"));
	CHECK(editor->bodies.Get(1)->parent == 0);
	CheckAt(editor->joints.Get(0)->desc.anchor, {100, 0, 0});

	editor->ImportRagdoll("leg.txt");
	CHECK(Printed("ERROR. Cant open export file leg.txt"));
}

TEST_CASE_FIXTURE(EditorDesk, "a truncated export is reported") {
	TestFolder folder;
	const std::string whole = "numBones 2000000000\n" + BoneText(1, "first", BOX) + BoneText(0, "second", BOX);
	folder.Write("long.txt", whole);
	editor->ImportRagdoll("long.txt");
	CHECK(Printed("ERROR. Export file long.txt ends too early"));
	CHECK(editor->bodies.GetCount() == 2);
	CHECK(editor->joints.Get(0)->desc.body2 == -1); // its parent comes later
	CHECK(editor->joints.Get(1)->desc.body2 == 0);

	// Wherever it ends, no half bone comes of it.
	const size_t lastValue = whole.find("60");
	for (size_t length = 0; length < whole.size() - BOX.size(); length += 7) {
		CAPTURE(length);
		editor->Clear();
		folder.Write("short.txt", whole.substr(0, length));
		editor->ImportRagdoll("short.txt");
		CHECK(editor->bodies.GetCount() == (length > lastValue));
	}
	CHECK(Printed("ERROR. Export file short.txt ends too early"));
}

TEST_CASE_FIXTURE(EditorDesk, "a skeleton becomes one body") {
	TestFolder folder;
	std::string text = "numBones 70\n";
	for (i32 i = 0; i < 70; i++) {
		text += BoneText(-1, "bone", BOX);
	}
	folder.Write("body.txt", text);
	editor->ImportBody("body.txt");
	CHECK(editor->currentBody == -1);
	REQUIRE(editor->bodies.GetCount() == 1);
	const CPhysicEditorBody& body = *editor->bodies.Get(0);
	CHECK(body.items.GetCount() == CPhysicEditorBody::MOST_ITEMS);
	CheckAt(body.items.Get(63)->position, {30, 10, 30});
	CHECK(body.mass == 64);
}

static std::string SceneJointText(const char* stops1, const char* body1, const char* body2) {
	return "Joint 0 \"joint\" anchor 1 2 3 type 2 cfmIsSet 1 0.5 erpIsSet 0 axis1 0 1 0 axis2 1 0 0 stops1 " + std::string(stops1) +
	       " stops2 0 stops3 0 body1 \"" + body1 + "\" body2 \"" + body2 + "\"\n";
}

TEST_CASE_FIXTURE(EditorDesk, "a scene becomes bodies from files and the joints between them") {
	TestFolder folder;
	folder.Write("models/board.cph", ShapesText(7, BoxText({}, {40, 50, 60})));
	const std::string files = "mif D:\\game\\models\\board one.mif\r\nfile D:\\game\\models\\board\r\n";
	const std::string scene = "numBones 3\n" + BoneText(-1, "left", files) + BoneText(-1, "right", files, "pos 0 0 90") +
	                          BoneText(-1, "lost", "mif a\nfile b\n") + "numJoints 3\n" + SceneJointText("1 20 30", "left", "right") +
	                          SceneJointText("0", "left", "lost") + SceneJointText("0", "right", "left");
	folder.Write("scene.txt", scene);
	editor->ImportScene("scene.txt");
	REQUIRE(editor->bodies.GetCount() == 2);
	CHECK(Printed("ERROR. Can't load body from file 'b'"));
	CHECK(Printed("Cant load cph file b"));
	CHECK(Printed("Body2 name lost not exist"));
	const CPhysicEditorBody& right = *editor->bodies.Get(1);
	CHECK(std::string(right.mifName.text) == "models/board one.mif");
	CHECK(std::string(right.fileName.text) == "models/board");
	CheckAt(right.centreOfMass, {0, 0, 90});
	REQUIRE(editor->joints.GetCount() == 2);
	const PhysicJointDesc &first = editor->joints.Get(0)->desc, &second = editor->joints.Get(1)->desc;
	CHECK(first.lostop1 == 20);
	CHECK(first.histop1 == 30);
	CHECK(first.cfm == 0.5f);
	CHECK(first.stop_cfm == 0.5f);
	CHECK_FALSE(IsSet(first.stop_erp));
	CHECK(first.axis1.elevation == doctest::Approx(90));
	CHECK(second.histop1 == NO_STOP);
	CHECK(second.body1 == 1);

	// A name that is cut off would be another one.
	editor->Clear();
	folder.Write("cut.txt", scene.substr(0, scene.size() - 2));
	editor->ImportScene("cut.txt");
	CHECK(Printed("ERROR. Export file cut.txt ends too early"));
	CHECK(editor->joints.GetCount() == 1);
}
