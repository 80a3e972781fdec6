#include "tests/host/world_fixture.h"

#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

// The files of the sample game, as they lie in the source.
struct SampleFiles : WorldFixture {
	SampleFiles() {
		for (const auto& entry : std::filesystem::recursive_directory_iterator("data")) {
			std::string name = entry.path().string().substr(5), end = entry.path().extension();
			if (end == ".mif" || end == ".map") {
				std::stringstream text;
				text << std::ifstream(entry.path()).rdbuf();
				files[name] = text.str();
			}
		}
	}
};

TEST_CASE("every model and level of the sample game can be read") {
	SampleFiles sample;
	i32 handle = 0;
	for (const auto& [name, text] : sample.files) {
		std::string error;
		if (name.starts_with("levels/")) {
			error = sample.world.Load(name);
		} else if (name.find("/_parts/") == name.npos) {
			sample.models.Load(++handle, name.substr(7), name, &error);
		}
		CHECK(error == "");
	}
	CHECK(handle > 50);
}

TEST_CASE("a visitor can walk through the sample level, and its objects lie in rooms") {
	SampleFiles sample;
	REQUIRE(sample.world.Load("levels/sample/sample.map") == "");
	for (i32 i = 0; IModel* object = sample.world.GetLevelObject(i); i++) {
		INFO(object->GetName());
		CHECK(object->GetRoom() >= 0);
	}
	// From the hall through both portals into the yard, and down on the ground there.
	const BBox body = {{-300, 0, -300}, {300, 1800, 300}};
	CHECK(sample.Trace({3000, 10, 5000}, {25000, 10, 5000}, body, 4).fraction == 1);
	CHECK(sample.Trace({3000, 10, 5000}, {25000, 10, 5000}, body, 4).room == 2);
	CHECK(sample.Trace({25000, 3000, 10500}, {25000, -3000, 10500}, body, 4).end.y == doctest::Approx(1000).epsilon(0.0001));
	CHECK(sample.Trace({19500, 1000, 2400}, {19500, -1400, 2400}, body, TRACE_WATER).fraction < 1);
}

TEST_CASE("people are as tall as they look, and climb to where their footsteps are") {
	SampleFiles sample;
	std::string error;
	IModel* soldier = sample.models.Load(1, "mifs/characters/soldier.mif", "soldier", &error);
	REQUIRE(error == "");
	TAnimChannelState state;
	soldier->SetAnimState(&state, 0);
	const auto find = [&](const char* animation, const char* tag) {
		CAPTURE(animation);
		REQUIRE(soldier->StartAnimation(animation, 0));
		sample.Advance(1.6f);
		soldier->Update(true);
		soldier->Update(false);
		QMatrix4 at;
		REQUIRE(soldier->GetTagMatrix(soldier->FindTag(tag), &at, true));
		return QVec3{at.m[3][0], at.m[3][1], at.m[3][2]};
	};
	CHECK(find("stay", "eye").y > 1600);
	CHECK(find("stay_dck", "eye").y <= 1100);
	CHECK(find("stay_dck", "Bip01_L_Foot").y == doctest::Approx(80).epsilon(0.3));
	CHECK(find("falling_grenade", "eye").y < 700);
	CHECK(find("stay", "footsteps").y == 0);
	const QVec3 top = find("climb_hi", "footsteps");
	CHECK(top.x > 500);
	CHECK(top.y > 1500);
	// His right hand is at -z, and with the weapon at his shoulder it points ahead.
	CHECK(find("stay", "hand_point").z < 0);
	CHECK(find("attack1", "tag_fire1").x > 1000);
	CHECK(find("attack1", "tag_fire1").y > 1200);
}
