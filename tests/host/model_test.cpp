#include "tests/host/world_fixture.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <cmath>

struct ModelFixture : WorldFixture {
	IModel* LoadModel(const std::string& text, std::string* error = nullptr) {
		std::string ignored;
		files["models/test.mif"] = text;
		return models.Load(++handle, "test.mif", "models/test.mif", error ? error : &ignored);
	}
	// The server lines that come while the clock runs to this time in steps.
	std::vector<std::string> Play(IModel* model, TAnimChannelState* state, f32 until, f32 step) {
		std::vector<std::string> lines;
		FrameEventList list;
		while (clock.f < until) {
			Advance(step);
			f32 before = state->frame;
			model->Update(true);
			model->GetFrameEvents(0, i32(state->animation), before, state->frame, &list);
			lines.insert(lines.end(), list.lines, list.lines + list.count);
		}
		return lines;
	}
	i32 handle = 0;
};

TEST_CASE("frame lines come exactly once, whatever the length of a frame") {
	const char* const SHOT =
		"animation default loop\n"
		"animation shot frames 31 rate 30 motion 300 -60\nserver 0 begin\nserver 10 fire\nserver 10 shell\nserver last stopaction\nclient 5 flash\n"
		"animation walk frames 10 rate 10 loop\nserver 0 step left\nserver 9 step right\n";
	for (f32 step : {0.001f, 0.0166667f, 0.1f, 1.0f / 3, 5.0f}) {
		CAPTURE(step);
		ModelFixture test;
		test.Advance(100);
		IModel* model = test.LoadModel(SHOT);
		REQUIRE(model);
		TAnimChannelState state;
		model->SetAnimState(&state, 0);
		REQUIRE(model->StartAnimation("shot", 0));
		CHECK(state.changed == 1);
		CHECK(test.Play(model, &state, 103, step) == std::vector<std::string>{"begin", "fire", "shell", "stopaction"});
		CHECK(state.finished == 1);
		CHECK(state.frame == 30);
		CHECK(state.motion.x == doctest::Approx(300).epsilon(0.001));
		CHECK(state.motion.z == doctest::Approx(-60).epsilon(0.001));
		model->Update(true);
		CHECK(state.frameMotion.x == 0);
		// The animation can be restarted, even when it has stopped at its end.
		REQUIRE(model->StartAnimation("shot", 0));
		CHECK(state.finished == 0);
		CHECK(test.Play(model, &state, test.clock.f + 2, step).size() == 4);
		// Frames that are shorter than the round see each line of a round once.
		if (step < 0.5f) {
			REQUIRE(model->StartAnimation("walk", 0));
			f32 end = test.clock.f + 10.05f;
			auto steps = test.Play(model, &state, end, step);
			CHECK(std::count(steps.begin(), steps.end(), "step left") == 11);
			CHECK(std::count(steps.begin(), steps.end(), "step right") == 10);
			CHECK(!state.finished);
		}
	}
}

TEST_CASE("lines by positions") {
	ModelFixture test;
	IModel* model = test.LoadModel("initserver bbox -1 0 -1 1 2 1\ninitserver healths 50   # for all\n"
	                               "animation default frames 20 loop\nserver 0 a\nserver 5 b\nserver 15 c\nclient 3 d\n"
	                               "animation once frames 20\nserver 0 a\nserver 5 b\n");
	REQUIRE(model);
	const struct {
		i32 kind, animation;
		f32 from, to;
		std::vector<std::string> lines;
	} cases[] = {
		{0, 0, 0, 5, {"a", "b"}},
		{0, 0, 5, 15, {"c"}},
		{0, 0, 5, 5, {}},
		{0, 0, 0, 0, {}},
		{0, 0, 10, 2, {"c", "a"}},
		{0, 1, 10, 7, {"a", "b"}},
		{0x100, 0, 0, 0, {"a", "b", "c"}},
		{1, 0, 0, 9, {"d"}},
		{0x101, 0, 9, 9, {"d"}},
		{2, -1, 0, 0, {"bbox -1 0 -1 1 2 1", "healths 50"}},
		{0, 7, 0, 9, {}},
	};
	for (const auto& c : cases) {
		FrameEventList list;
		model->GetFrameEvents(c.kind, c.animation, c.from, c.to, &list);
		CHECK(std::vector<std::string>(list.lines, list.lines + list.count) == c.lines);
	}
	CHECK(model->HasFrameEvents(2, -1));
	CHECK(!model->HasFrameEvents(1, 1));
	CHECK(!test.LoadModel("bounds 0 0 0 1 1 1\n")->HasFrameEvents(2, -1));
}

static void CheckRow(const QMatrix4& matrix, i32 row, const QVec3& expected) {
	CHECK(matrix.m[row][0] == doctest::Approx(expected.x).epsilon(0.0001));
	CHECK(matrix.m[row][1] == doctest::Approx(expected.y).epsilon(0.0001));
	CHECK(matrix.m[row][2] == doctest::Approx(expected.z).epsilon(0.0001));
}

TEST_CASE("tags follow the placement, the animation, controllers and rotations") {
	ModelFixture test;
	test.files["models/base.mif"] = "bone root - 0 1000 0\nbone arm root 0 500 0\n";
	IModel* model = test.LoadModel("include base.mif\nbounds -100 0 -300 100 1800 300\n"
	                               "tag hand arm 300 0 0\ntag itemslot3 root 0 0 0 item \"weapon$mp40\"\n"
	                               "animation default\nanimation wave frames 11 rate 10\nkey 0 arm 0 0 0\nkey 10 arm 90 0 0\n");
	REQUIRE(model);
	i32 hand = model->FindTag("hand"), arm = model->FindTag("arm");
	CHECK(arm == 1);
	CHECK(hand == (0 | TAG_INDEX_BIT));
	CHECK(model->GetParentBone(hand) == 1);
	CHECK(model->GetParentBone(arm) == 0);
	CHECK(model->GetParentBone(0) == -1);
	CHECK(std::string(model->GetSlotItem("itemslot3")) == "weapon$mp40");
	CHECK(model->GetSlotItem("itemslot4") == nullptr);

	QVec3 origin = {5000, 0, 0};
	QEuler angles = {0, 90, 0};
	model->SetTransform(&origin, &angles);
	model->Update(false);
	QMatrix4 at;
	REQUIRE(model->GetTagMatrix(hand, &at, false));
	CheckRow(at, 3, {5000, 1500, -300});
	CheckRow(at, 0, {0, 0, -1});
	REQUIRE(model->GetTagMatrix(hand, &at, true));
	CheckRow(at, 3, {300, 1500, 0});
	CHECK(!model->GetTagMatrix(-1, &at, false));
	CHECK(!model->GetTagMatrix(7, &at, false));
	BBox box;
	model->GetBounds(1, &box);
	CHECK(box.min.x == 4700);
	CHECK(box.max.z == 100);

	TAnimChannelState state;
	model->SetAnimState(&state, 0);
	model->StartAnimation("wave", 0);
	test.Advance(0.5f);
	model->Update(true);
	model->Update(false);
	model->GetTagMatrix(hand, &at, true);
	CheckRow(at, 3, {300 * std::sqrt(0.5f), 1500 + 300 * std::sqrt(0.5f), 0});
	test.Advance(5);
	model->Update(true);
	// Half a turn about the upright axis, on top of the raised arm.
	const f32 turn[4] = {0, 1, 0, 0};
	model->SetBoneController(0, turn);
	model->Update(false);
	model->GetTagMatrix(hand, &at, true);
	CheckRow(at, 3, {0, 1800, 0});
	CheckRow(at, 1, {1, 0, 0});
	// A rotation in the world takes the place of all that.
	BoneRotation rotations[2] = {{-1, {}}, {1, {0, 0, 0, 1}}};
	model->SetBoneRotations(rotations, 2);
	model->Update(false);
	QMatrix4 pose[4];
	model->GetPose(pose);
	CheckRow(pose[2], 3, {5300, 1500, 0});
	model->SetBoneController(0, nullptr);
	model->SetBoneController(1, nullptr);
	model->SetBoneController(-1, nullptr);
	model->Update(false);
	model->GetTagMatrix(hand, &at, true);
	CheckRow(at, 3, {0, 1800, 0});

	// Another user of the model gets both channels for himself.
	TAnimChannelState upper, other;
	model->SetAnimState(&upper, 1);
	model->SetAnimState(&state, 0);
	CHECK(model->GetAnimState(1) == &upper);
	model->SetAnimState(&other, 0);
	CHECK(model->GetAnimState(1) == nullptr);
}

TEST_CASE("level objects move with their animation and their parent") {
	WorldFixture test;
	REQUIRE(
		test.Load(
			"room hall\nvolume 0 0 0  9000 3000 9000\n"
			"object door 5\nat 1000 0 1000\nbounds -500 0 -50  500 2000 50\n"
			"animation default\nanimation open frames 11 rate 10\nkey 0 0 0 0\nkey last 0 0 400  0 90 0\nserver last stopaction end_open\n"
			"properties\n\tentity_type door\n\tname 'door'\nend\n"
			"object handle 6\nat 1500 1000 1000\nparent 5\nown_geometry\n"
			"object lost 7\nat 20000 0 0\n"
			"object far 8\nat 20000 0 0\nroom hall\n") == "");
	CHECK(test.world.GetLevelObject(0)->GetKind() == 0x2000);
	CHECK(std::string(test.world.GetModel(test.world.GetRoom(0)->GetModelHandle())->GetName()) == "hall");
	IModel* door = test.world.GetModel(5 | LEVEL_MODEL_BIT);
	IModel* handle = test.world.GetLevelObject(2);
	REQUIRE(door);
	CHECK(door == test.world.GetLevelObject(1));
	CHECK(std::string(door->GetPropertyText()) == "\tentity_type door\n\tname 'door'\n");
	CHECK(handle->GetPropertyText() == nullptr);
	CHECK(handle->GetParent() == door);
	CHECK(door->IsValid());
	CHECK(!handle->IsValid());
	CHECK(door->GetRoom() == 0);
	CHECK(test.world.GetLevelObject(3)->GetRoom() == -1);
	CHECK(test.world.GetLevelObject(4)->GetRoom() == 0);
	CHECK(test.world.GetLevelObject(5) == nullptr);
	CHECK(test.world.GetModel(-1) == nullptr);
	CHECK(handle->GetPartCount(0) == 0);
	CHECK(handle->GetPartCount(1) == 2);

	TAnimChannelState state;
	door->SetAnimState(&state, 0);
	door->StartAnimation("open", 0);
	test.Advance(2);
	IModel* list[] = {handle, door, nullptr};
	test.world.SetFrameModels(list);
	CHECK(state.finished);
	QVec3 origin, moved;
	QEuler angles;
	door->GetTransform(&origin, &angles);
	door->GetDisplacement(&moved);
	CHECK(origin.z == 1400);
	CHECK(moved.z == 400);
	CHECK(angles.heading == doctest::Approx(90));
	handle->GetTransform(&origin, nullptr);
	CHECK(origin.x == doctest::Approx(1000));
	CHECK(origin.z == doctest::Approx(900));
	BBox box;
	door->GetBounds(1, &box);
	CHECK(box.min.x == doctest::Approx(950));
	CHECK(box.max.z == doctest::Approx(1900));
}

TEST_CASE("broken models name file, line and reason") {
	ModelFixture test;
	test.files["models/round.mif"] = "include round.mif\n";
	const struct {
		const char *text, *fault;
	} cases[] = {
		{"bone arm root 0 0 0\n", "models/test.mif:1: there is no bone \"root\" before this line"},
		{"include none.mif\n", "models/none.mif: there is no such file"},
		{"include round.mif\n", "models/round.mif:1: the files include one another without end"},
		{"server 0 fire\n", "models/test.mif:1: this line should follow an animation"},
		{"bounds 1 2 3\n", "models/test.mif:1: the upper corner is missing"},
	};
	for (const auto& c : cases) {
		std::string error;
		CHECK(test.LoadModel(c.text, &error) == nullptr);
		CHECK(error == c.fault);
	}
}
