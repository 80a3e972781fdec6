#include <doctest/doctest.h>

#include "game/ai/navigation/search/open_list.h"
#include "game/ai/navigation/search/path_length.h"
#include "tests/ai/navigation/nav_game.h"

TEST_CASE("how far it is along the graph") {
	NavGame game;
	const std::vector<QVec3> places = {{0, 0, 0}, {3000, 0, 0}, {3000, 0, 4000}, {0, 0, 9000}};
	game.Draw(places, {{0, 1}, {0, 2, NLF_FAKE}, {1, 0}, {1, 2}, {2, 0, NLF_FAKE}, {2, 1}});
	game.ground.IndexNodes(false);
	TNavNode* nodes = game.ground.nodes;
	CHECK(PathLength(&nodes[0], &nodes[2], false) == 7000);
	CHECK(PathLength(&nodes[0], &nodes[2], true) == 5000);
	CHECK(PathLength(&nodes[0], &nodes[0], false) == 0);
	CHECK(PathLength(&nodes[0], &nodes[3], true) == -1);
	CHECK(PathLength(nullptr, &nodes[0], true) == -1);
	CHECK(PathLengthToPosition({10, 0, 10}, {2990, 0, 3990}, false) == 7000);

	// Bad passes count against the limit, and not for the length.
	game.ground.links[0].badCount = 3;
	CHECK(PathLengthLimited(&nodes[0], &nodes[2], 8999, false) == -1);
	CHECK(PathLengthLimited(&nodes[0], &nodes[2], 9000, false) == 7000);
	CHECK(PathLengthLimited(&nodes[0], &nodes[2], 5000, true) == 5000);
	CHECK(PathLengthLimited(&nodes[0], &nodes[0], 0, false) == 0);
	CHECK(PathLengthLimited(&nodes[0], &nodes[1], 0, false) == -1);

	// A locked link is a way, unless it is forbidden for something else.
	REQUIRE(game.ground.LockLink(game.ground.links[3]));
	game.ground.links[3].flags |= NLF_JUMP;
	CHECK(PathLengthLimitedFlags(&nodes[0], &nodes[2], 9000, NLF_LOCKED) == 7000);
	CHECK(PathLengthLimitedFlags(&nodes[0], &nodes[2], 9000, NLF_JUMP) == -1);
	CHECK(g_nSearchNesting == 0);

	game.ground.Clear();
	CHECK(PathLengthToPosition({}, {}, false) == -1);
}
