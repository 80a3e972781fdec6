#include <doctest/doctest.h>

#include "engine/math/angles.h"
#include "tests/editors/physics/editor_desk.h"

// With a body whose only shape is a box at its origin.
struct BoxDesk : EditorDesk {
	BoxDesk() {
		editor->NewBody();
		Press({KEY_PAD_0});
	}
};

TEST_CASE_FIXTURE(BoxDesk, "keys change the current shape") {
	const struct {
		const char* name;
		std::initializer_list<i32> keys;
		QVec3 position;
		QVec3 sizes = {100, 100, 100};
		QEuler angles = {};
		f32 mass = 1;
	} cases[] = {
		{"x", {KEY_PAD_6}, {10, 0, 0}},
		{"x back, which comes first", {KEY_PAD_4, KEY_PAD_6}, {-10, 0, 0}},
		{"y", {KEY_PAD_9}, {0, 10, 0}},
		{"z", {KEY_PAD_2}, {0, 0, -10}},
		{"length", {KEY_PAD_7}, {}, {110, 100, 100}},
		{"height", {KEY_DOWN}, {}, {100, 90, 100}},
		{"width", {KEY_LEFT}, {}, {100, 100, 110}},
		{"elevation", {KEY_INSERT}, {}, {100, 100, 100}, {1, 0, 0}},
		{"heading", {KEY_END}, {}, {100, 100, 100}, {0, -1, 0}},
		{"roll", {KEY_PAGE_UP}, {}, {100, 100, 100}, {0, 0, 1}},
		{"mass", {KEY_PAD_DIVIDE}, {}, {100, 100, 100}, {}, 0},
	};
	for (const auto& test : cases) {
		CAPTURE(std::string(test.name));
		Item() = {};
		Press(test.keys);
		CheckAt(Item().position, test.position);
		CheckAt({Item().sizes[0], Item().sizes[1], Item().sizes[2]}, test.sizes);
		CheckTurned(Item().angles, test.angles);
		CHECK(Item().mass == test.mass);
	}

	// Held, a key works in each frame; with Alt once for each press.
	Item() = {};
	Press({KEY_PAD_6}, 10);
	CHECK(Item().position.x == 100);
	Press({KEY_ALT, KEY_PAD_6}, 10);
	CHECK(Item().position.x == 110);
	Press({KEY_SHIFT, KEY_PAD_PLUS}, 5);
	CHECK(g_fEditorLinearStep == doctest::Approx(10.5));
	CHECK(Body().currentItem == 0);

	for (PhysicShapeKind kind : {PSH_CAPSULE, PSH_SPHERE, PSH_BOX}) {
		Press({KEY_PAD_ENTER});
		CHECK(Item().kind == kind);
	}

	host.services.uiState.keyboardTaken = true;
	Press({KEY_PAD_6, KEY_PAD_0, KEY_EQUALS});
	host.services.uiState.keyboardTaken = false;
	CHECK(Item().position.x == 110);
	CHECK(Body().items.GetCount() == 1);
	CHECK(editor->bodies.GetCount() == 1);
}

TEST_CASE_FIXTURE(BoxDesk, "one shape turns about its own axes, a group about its middle") {
	Item().angles = {0, 90, 0};
	Press({KEY_INSERT});
	CheckTurned(Item().angles, {1, 90, 0});

	Item().angles = {};
	Item().marked = true;
	Press({KEY_PAD_0});
	Item().position = {200, 0, 0};
	Press({KEY_INSERT});
	const f32 cosine = f32(std::cos(RADIANS_PER_DEGREE)), sine = f32(std::sin(RADIANS_PER_DEGREE));
	CheckAt(Item().position, {100 + 100 * cosine, 100 * sine, 0});
	CheckAt(Body().items.Get(0)->position, {100 - 100 * cosine, -100 * sine, 0});
	CheckTurned(Body().items.Get(0)->angles, {1, 0, 0});
	CheckAt(Body().centroid, {100, 0, 0});

	// However long it is looked at, nothing creeps away.
	Item() = {{123.4f, -56.7f, 8.9f}, {89.7f, 12.3f, -45.6f}};
	Press({});
	const PhysicEditorItem before = Item();
	Press({}, 3000);
	CheckAt(Item().position, before.position);
	CheckTurned(Item().angles, before.angles);
}

TEST_CASE_FIXTURE(BoxDesk, "a mirrored shape takes up the space behind the plane") {
	Item().position = {30, 40, 50};
	Item().angles = {20, 30, 40};
	const QMatrix3 before = AxesFromAngles(Item().angles);
	Press({KEY_CTRL, KEY_UP});
	CheckAt(Item().position, {30, -40, 50});
	const QMatrix3 after = AxesFromAngles(Item().angles);
	for (i32 axis = 0; axis < 3; axis++) {
		const QVec3 mirrored = {before.rows[axis].x, -before.rows[axis].y, before.rows[axis].z};
		CHECK(std::abs(Dot(mirrored, after.rows[axis])) == doctest::Approx(1));
	}
}

TEST_CASE_FIXTURE(BoxDesk, "a group is copied, given away and deleted") {
	Press({KEY_SPACE});
	Press({KEY_PAD_0});
	Item().name.Set("second");
	Item().kind = PSH_SPHERE;
	Press({KEY_CTRL, KEY_PAD_0});
	CPhysicEditorBody& body = Body();
	REQUIRE(body.items.GetCount() == 4);
	CHECK(body.currentItem == 3);
	for (i32 i = 0; i < 4; i++) {
		CHECK(body.items.Get(i)->marked == (i >= 2));
	}
	CHECK(std::string(Item().name.text) == "second");
	CHECK(Item().kind == PSH_SPHERE);

	// Without another body to take them, they stay.
	Press({KEY_CTRL, KEY_PAD_POINT});
	CHECK(body.items.GetCount() == 4);

	body.fileName.Set("source");
	body.SetPlacement({1000, 0, 0}, {0, 90, 0});
	Item().position = {10, 0, 0};
	editor->selectedBody = editor->bodies.Take();
	Press({KEY_CTRL, KEY_PAD_POINT});
	CHECK(body.items.GetCount() == 2);
	CHECK(body.currentItem == -1);
	const CPhysicEditorBody& taker = *editor->bodies.Get(editor->selectedBody);
	REQUIRE(taker.items.GetCount() == 2);
	CheckAt(taker.items.Get(1)->position, {1000, 0, -10});
	CheckTurned(taker.items.Get(1)->angles, {0, 90, 0});
	CHECK(std::string(taker.items.Get(1)->name.text) == "source");

	body.currentItem = 0;
	body.items.Get(1)->marked = true;
	Press({KEY_PAD_POINT});
	CHECK(body.items.GetCount() == 0);

	// A full body has no room for another one.
	for (i32 i = 0; i <= CPhysicEditorBody::MOST_ITEMS; i++) {
		Press({KEY_PAD_0});
	}
	CHECK(body.items.GetCount() == CPhysicEditorBody::MOST_ITEMS);
	CHECK(body.currentItem == -1);
}

TEST_CASE_FIXTURE(BoxDesk, "behind the last shape comes the whole body") {
	Press({KEY_PAD_0});
	CPhysicEditorBody& body = Body();
	for (const auto& [key, current] : std::initializer_list<std::pair<i32, i32>>{
			 {KEY_PAD_PLUS, -1}, {KEY_PAD_PLUS, 0}, {KEY_PAD_MINUS, -1}, {KEY_PAD_MINUS, 1}, {KEY_PAD_PLUS, -1}}) {
		Press({key});
		CHECK(body.currentItem == current);
	}
	Press({KEY_PAD_6, KEY_HOME});
	CheckAt(MatrixGetTranslation(body.matrix), {10, 0, 0});
	CheckTurned(Matrix4ToAngles(body.matrix), {0, 1, 0});
	Press({KEY_CTRL, KEY_PAD_6, KEY_PAD_9});
	CheckAt(body.modelOffset, {-10, -10, 0});
	CheckAt(MatrixGetTranslation(body.matrix), {10, 0, 0});

	// The centre of mass moves to the body's origin, however the body is turned.
	body.items.Get(1)->position = {200, 0, 80};
	Press({});
	CHECK(Distance(body.centreOfMass, {10, 0, 0}) > 100);
	Press({KEY_PAD_5});
	CheckAt(body.centreOfMass, {10, 0, 0});
	CheckAt(body.items.Get(1)->position, {100, 0, 40});
	body.items.Get(1)->position.x = 110;
	Press({});
	editor->AdjustModel();
	CheckAt(body.modelOffset, {-5, 0, 0});
}

TEST_CASE_FIXTURE(BoxDesk, "bodies are chosen, and moved together") {
	Press({KEY_PAD_PLUS});
	Press({KEY_PAD_ENTER});
	CHECK(editor->selectedBody == 0);
	Press({KEY_EQUALS, KEY_PAD_6});
	CHECK(editor->currentBody == 1);
	CHECK(Body().matrix.m[3][0] == 0); // its first key comes a frame later
	game_physic_editor_group_mode.Record()->SetInt(1);
	Press({KEY_PAD_8});
	for (i32 i : {0, 1}) {
		CHECK(editor->bodies.Get(i)->matrix.m[3][2] == 10);
	}
	Press({KEY_TAB});
	CHECK(editor->currentBody == 0);
	Press({KEY_MINUS});
	CHECK(editor->currentBody == -1);
	CHECK(editor->selectedBody == -1);
	CHECK(editor->bodies.GetCount() == 1);
	Press({KEY_TAB});
	CHECK(editor->currentBody == 1);

	Press({KEY_SCROLL_LOCK});
	Press({KEY_SCROLL_LOCK});
	CHECK(editor->mode == PEM_ZERO);
	Press({KEY_LEFT, KEY_PAD_6});
	CHECK(Body().matrix.m[3][2] == doctest::Approx(10.1));
	CHECK(editor->zeroMatrix.m[3][0] == 10);
	Press({KEY_PAD_5, KEY_SCROLL_LOCK});
	CHECK(editor->zeroMatrix.m[3][0] == 0);
	CHECK(editor->mode == PEM_BODIES);
}
