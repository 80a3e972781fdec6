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
	CHECK(sample.Trace({19500, 1000, 2400}, {19500, -1400, 2400}, body, 0x300).fraction < 1);
}
