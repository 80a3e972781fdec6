#include <doctest/doctest.h>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "tests/editors/physics/editor_desk.h"

// Two bodies in the level, the second one current, and a joint at the origin between them.
struct JointDesk : EditorDesk {
	JointDesk() {
		for (const QVec3& place : {QVec3{100, 0, 0}, QVec3{0, 0, 100}}) {
			editor->NewBody();
			Body().SetPlacement(place, {});
			Body().UpdateMass();
		}
		editor->mode = PEM_JOINTS;
		editor->NewJoint(PJT_HINGE);
		Joint().body1 = 0;
		Joint().body2 = 1;
	}
};

TEST_CASE_FIXTURE(JointDesk, "keys change the current joint") {
	PhysicJointDesc& joint = Joint();
	Press({KEY_PAD_6, KEY_INSERT, KEY_LEFT, KEY_UP});
	CheckAt(joint.anchor, {10, 0, 0});
	CheckTurned(joint.axis1, {1, 0, 0});
	CHECK(joint.histop1 == 179);
	CHECK(joint.lostop1 == 180);
	Press({KEY_SHIFT, KEY_HOME, KEY_RIGHT, KEY_DOWN}, 2);
	CheckTurned(joint.axis2, {0, 2, 0});
	CheckTurned(joint.axis1, {1, 0, 0});
	CHECK(joint.histop2 == 180);
	CHECK(joint.lostop2 == 178);
	joint.lostop2 = 0.5f;
	Press({KEY_SHIFT, KEY_DOWN});
	CHECK(joint.lostop2 == 0);
	CHECK(joint.histop3 == NO_STOP);

	// No joint holds a body to itself; without a current body it holds one to the world.
	Press({KEY_PAD_0});
	CHECK(joint.body1 == 0);
	editor->currentBody = -1;
	Press({KEY_PAD_1});
	CHECK(joint.body2 == -1);

	joint.type = PJT_FARKOP;
	Press({KEY_PAD_ENTER});
	CHECK(joint.type == PJT_BALL);
	Press({KEY_EQUALS});
	CHECK(editor->currentJoint == 1);
	Press({KEY_TAB});
	CHECK(editor->currentJoint == 0);
	Press({KEY_MINUS});
	CHECK(editor->joints.GetCount() == 1);
	CHECK_FALSE(editor->NewJoint(0));
	CHECK_FALSE(editor->NewJoint(PJT_COUNT));
	CHECK(editor->currentJoint == -1);
}

TEST_CASE_FIXTURE(JointDesk, "the axes follow from where the bodies are") {
	PhysicJointDesc& joint = Joint();
	Press({KEY_PAD_7});
	CheckAt(AngleForward(joint.axis1), {0, -1, 0});
	Press({KEY_CTRL, KEY_PAD_7});
	CheckAt(AngleForward(joint.axis1), {0, 1, 0});
	joint.type = PJT_UNIVERSAL;
	Press({KEY_PAD_7});
	const QVec3 axis1 = AngleForward(joint.axis1), axis2 = AngleForward(joint.axis2);
	CHECK(axis1.x == doctest::Approx(0));
	CHECK(axis2.x == doctest::Approx(0));
	CHECK(Dot(axis1, axis2) == doctest::Approx(0));

	const QEuler before = joint.axis1;
	joint.body1 = 7;
	Press({KEY_PAD_7});
	CheckTurned(joint.axis1, before);
}

// Where a line of that colour begins; the lines of a joint end at its anchor.
static bool HasLineFrom(const JointDesk& desk, u32 colour, const QVec3& start) {
	return std::ranges::any_of(desk.recorder.drawn, [&](const DrawnShape& shape) {
		return shape.kind == DrawnShape::Line && shape.colour == colour && Distance(shape.at, start) < 0.01f && shape.text == "to=0,0,0";
	});
}

TEST_CASE_FIXTURE(JointDesk, "a hinge shows how far it turns") {
	static constexpr u32 STOP = 0xFF00FFFF, NOW = 0xFFFF00FF;
	PhysicJointDesc& joint = Joint();
	joint.histop1 = 30;
	joint.lostop1 = 60;
	const f32 sine30 = 0.5f, cosine30 = std::sqrt(0.75f);
	for (f32 up : {1.0f, -1.0f}) {
		joint.axis1 = {90 * up, 0, 0};
		Press({});
		CHECK(HasLineFrom(*this, NOW, {200, 0, 0}));
		// Turning about +y leads from +x to -z.
		CHECK(HasLineFrom(*this, STOP, {250 * cosine30, 0, -up * 250 * sine30}));
		CHECK(HasLineFrom(*this, STOP, {250 * sine30, 0, up * 250 * cosine30}));
	}
	joint.body1 = -1;
	Press({});
	CHECK(CountDrawn(DrawnShape::Line, STOP) == 0);
}

TEST_CASE_FIXTURE(JointDesk, "each type of joint has its look") {
	// Boxes and balls, the anchor's own one included.
	static constexpr i64 EXPECTED[PJT_COUNT][2] = {{}, {0, 2}, {1, 1}, {2, 1}, {2, 1}, {1, 2}, {1, 1}, {2, 2}, {}, {}, {}};
	static constexpr u32 WHITE = 0xFFFFFFFF;
	editor->currentBody = -1;
	for (i32 type = PJT_NONE; type < PJT_COUNT; type++) {
		CAPTURE(type);
		Joint().type = type;
		Press({});
		CHECK(CountDrawn(DrawnShape::Box, WHITE) == EXPECTED[type][0]);
		CHECK(CountDrawn(DrawnShape::Sphere, WHITE) == EXPECTED[type][1]);
		CHECK(CountDrawn(DrawnShape::Line, 0xFF80FFFF) == (EXPECTED[type][1] != 0));
	}
}

TEST_CASE_FIXTURE(EditorDesk, "a body is drawn by its state and at the chosen scale") {
	static constexpr u32 GREY = 0xFF404040, RED = 0xFFFF0000, PINK = 0xFFFF00FF;
	Press({});
	CHECK(recorder.drawn.size() == 4); // the mode, and the axes of the origin
	CHECK(Shows("mode 'body editor'"));

	editor->NewBody();
	Press({KEY_PAD_0});
	Item().position = {40, 0, 0};
	game_physic_editor_scale.Record()->SetFloat(0.5f);
	Press({});
	CHECK(CountDrawn(DrawnShape::Box, RED, "min=-25,-25,-25 max=25,25,25") == 1);
	CHECK(CountDrawn(DrawnShape::Line, RED, "to=200,0,0") == 1);
	CHECK(std::ranges::any_of(recorder.drawn, [](const DrawnShape& shape) { return shape.kind == DrawnShape::Box && shape.at.x == 20; }));
	CHECK(Shows("item count 1; sum mass 1.000000"));
	CHECK(Shows("position      40       0       0"));
	Press({KEY_SPACE, KEY_PAD_ENTER});
	CHECK(CountDrawn(DrawnShape::Arrow, PINK, "radius=50 length=50") == 1);
	CHECK(Shows("length       100"));

	editor->currentBody = -1;
	Press({});
	CHECK(CountDrawn(DrawnShape::Arrow, GREY) == 1);
	CHECK(CountDrawn(DrawnShape::Sphere, GREY) == 2);
	CHECK_FALSE(Shows("item count"));

	host.SetRenderer(false);
	Press({});
	CHECK(recorder.drawn.empty());
}
