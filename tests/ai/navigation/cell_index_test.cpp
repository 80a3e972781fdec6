#include <doctest/doctest.h>

#include "tests/ai/navigation/nav_game.h"

TEST_CASE("two nodes, indexed, saved and loaded") {
	const struct {
		bool filter;
		const char* links;
		const char* coincidences;
		uintmax_t fileSize;
	} cases[] = {
		{false, "Created 4 indexed links", "Detected 65533 coincide indexes", 1048988},
		{true, "Created 5 indexed links", "Detected 65531 coincide indexes", 1048992},
	};
	for (const auto& c : cases) {
		CAPTURE(c.filter);
		NavGame game;
		game.Draw({{0, 0, 0}, {510, 0, 510}});
		game.ground.IndexNodes(c.filter);
		CHECK_MESSAGE(game.Printed(c.links), game.Lines());
		CHECK(game.Printed("Created 0 link indices"));
		CHECK(game.Printed("Detected 65534 empty cells"));
		CHECK(game.Printed(c.coincidences));
		CHECK(game.Printed("Index time TIMING"));
		CHECK(game.ground.cellSizeX == 3);
		CHECK(game.ground.cellSizeZ == 3);

		REQUIRE(game.ground.SaveStorage());
		CHECK(game.FileSize() == c.fileSize);
		game.ground.Clear();
		REQUIRE(game.ground.LoadStorage());
		CHECK(game.IdAt({505, 0, 505}) == 1);
		CHECK(game.IdAt({5, 0, 5}) == 0);
	}
}
