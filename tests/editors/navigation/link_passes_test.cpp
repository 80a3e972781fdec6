// Passes over a graph that exists: they bring links up to date, take out needless ones and find faults.
#include "game/editors/navigation/links/link_tools.h"
#include "tests/editors/navigation/link_game.h"

TEST_CASE("recalculated links fit the level") {
	LinkGame game({{0, 300, 0}, {3000, 300, 0}, {0, 300, 3000}}, "box 1500 0 -1000 1600 9000 1000\n");
	game.Link(0, 1, NLF_AUTO).length = 1;
	game.Link(0, 2).length = 1;
	game.Node(0).isSelected = true;
	game.Run("recalclinks");
	REQUIRE(game.Find(0, 1)); // only lengths count
	CHECK(game.Find(0, 1)->length == 3000);
	CHECK(game.Find(0, 2)->length == 3000);
	CHECK(game.Node(0).wallDir == 99); // between the two, the long way round
	game.Run("recalclinks nodelete full");
	CHECK(game.Find(0, 1));
	CHECK(game.Find(0, 2)->passableWidth == 686);
	game.Run("recalclinks full");
	CHECK(!game.Find(0, 1));
	CHECK(game.Printed("Link from 0 to 1 deleted fast test"));
	// Links that can't be tested stay unchanged.
	game.Link(0, 1, NLF_AUTO | NLF_JUMP).length = 1;
	game.Run("recalclinks full");
	CHECK(game.Find(0, 1)->length == 3000);
}

TEST_CASE("the wall of a node lies in the widest gap between its links") {
	const struct {
		std::vector<f32> links; // headings
		i32 wall;               // 255 for none
	} cases[] = {
		{{}, 255},
		{{5}, 130},               // half a sector beside the opposite
		{{5, 95, 185, 275}, 255}, // a quarter to each side
		{{5, 185}, 67},           // the first of two alike
		{{5, 40, 80, 120, 160, 200, 220}, 206},
	};
	for (const auto& c : cases) {
		LinkGame game({{0, 300, 0}});
		for (const f32 heading : c.links) {
			const f32 angle = heading * 3.14159265f / 180;
			game.AddNodes({{1000 * std::cos(angle), 300, -1000 * std::sin(angle)}});
			game.Link(0, game.Editor().nodes.GetLast());
		}
		game.Editor().CalcWallDirection(game.Node(0));
		CAPTURE(c.links.size());
		CHECK(game.Node(0).wallDir == c.wall);
	}
}

TEST_CASE("doors are found, and only the best links through them stay") {
	LinkGame game({{0, 300, 0}, {2000, 300, 0}, {-1500, 300, 0}, {1500, 300, 2000}, {0, 300, 4000}});
	CEntity* door = game.em.Create(ET_DOOR);
	door->room = 0;
	door->origin = {1000, 300, 0};
	door->m_WorldBox = {{950, 0, -5000}, {1050, 2000, 5000}};
	door->m_dwState |= ESB_WORLD_BOX_VALID;
	game.em.LinkToRooms(door);
	for (const auto& [from, to] : {std::pair{0, 1}, {1, 0}, {2, 1}, {0, 3}, {0, 4}}) {
		game.Link(from, to);
	}
	game.Run("recalclinksfordoor");
	CHECK(game.Find(0, 1)->door == door->dwNumber);
	CHECK(game.Find(0, 1)->flags == (NLF_ALL | NLF_DOOR));
	CHECK((game.Node(3).flags & NNF_DOOR));
	CHECK(game.Find(0, 4)->door == NO_ENTITY);
	CHECK(!(game.Node(4).flags & NNF_DOOR));
	game.Run("filterdoorlinks");
	CHECK(game.Find(0, 1));
	CHECK(game.Find(1, 0));  // its way back
	CHECK(!game.Find(2, 1)); // too long
	CHECK(!game.Find(0, 3)); // too oblique
	CHECK(game.Find(0, 4));
	CHECK(!game.Printed("bad cvar"));
}

TEST_CASE("one-way links get their way back") {
	// The low slab can be left and climbed over uneven ground, the high one can only be left.
	LinkGame game({{0, 300, 0}, {3000, 300, 0}, {0, 450, 5000}, {3000, 300, 5000}, {0, 1100, -5000}, {3000, 300, -5000}},
	              "box -9000 0 4000 1500 150 9000\nbox -9000 0 -9000 1500 800 -4000\n");
	TEditLink& plain = game.Link(0, 1, NLF_AUTO);
	plain.passableWidth = 800;
	plain.passableHeight = 1800;
	game.Link(2, 3, NLF_AUTO | NLF_DIFF);
	game.Link(4, 5, NLF_AUTO | NLF_DIFF);
	game.Link(0, 3); // by hand
	game.Run("linkotherlink");
	REQUIRE(game.Find(1, 0));
	CHECK(game.Find(1, 0)->passableWidth == 800);
	CHECK(game.Find(1, 0)->flags == (NLF_ALL | NLF_AUTO));
	CHECK(game.CountLinks() == 5);
	game.Run("linkotherlink testdiff");
	CHECK(game.CountLinks() == 6);
	CHECK(game.Find(3, 2)->flags == (NLF_ALL | NLF_AUTO | NLF_DIFF));

	// Both directions take the larger sizes, as far as those are allowed.
	game.Find(1, 0)->passableWidth = 1000;
	game.Find(1, 0)->passableHeight = 1000;
	game.Set("nd_linkforcewidth", "500");
	game.Run("linkotherlink");
	CHECK(game.Find(0, 1)->passableWidth == 500);
	CHECK(game.Find(1, 0)->passableWidth == 1000);
	CHECK(game.Find(1, 0)->passableHeight == 1800);

	game.Run("delonewaylinks");
	CHECK(game.CountLinks() == 5); // the hand-made one stays
}

TEST_CASE("only one of several links to the same node stays") {
	LinkGame game({{0, 300, 0}, {1000, 300, 0}, {2000, 300, 0}});
	// The last one stands first.
	game.Link(0, 1, NLF_AUTO).length = 5;
	game.Link(0, 2);
	game.Link(0, 1).length = 7;
	game.Link(1, 0, NLF_AUTO).length = 5;
	game.Link(1, 0, NLF_AUTO).length = 7;
	game.Run("delduplinks");
	CHECK(game.Node(0).linkCount == 2);
	CHECK(game.Find(0, 1)->length == 7);
	CHECK(game.Node(1).linkCount == 1);
	CHECK(game.Find(1, 0)->length == 5);
	game.CheckLinks();
}

TEST_CASE("a link that only leads down needs a way up") {
	LinkGame game({{0, 300, 0}, {1000, 300, 0}, {500, 300, 0}});
	game.Link(0, 1, NLF_DIFF);
	game.Run("checkdifflinks");
	CHECK(game.Printed("WARNING: detected oneway difference link from 0 to 1"));
	game.Link(1, 2).length = 1000;
	TEditLink& last = game.Link(2, 0);
	for (const f32 length : {1000.0f, 1000.5f}) {
		game.recorder.Clear();
		last.length = length;
		game.Run("checkdifflinks");
		CHECK(game.Printed("WARNING") == (length > 1000));
	}
}

TEST_CASE("links without ground are removed in both directions") {
	LinkGame game({{0, 300, 0}, {3000, 1400, 0}, {0, 300, 3000}}, "box 2600 0 -400 3400 1100 400\n");
	game.Link(0, 1);
	game.Link(0, 1);
	game.Link(1, 0);
	game.Link(0, 2, NLF_DIFF);
	game.Run("filterairlinks");
	CHECK(game.CountLinks() == 1);
	CHECK(game.Find(0, 2)->flags == NLF_ALL);
	game.CheckLinks();
}

TEST_CASE("the room round a node") {
	const struct {
		const char* what;
		const char* solids;
		i32 radius;
	} cases[] = {
		{"open", "", 40},
		{"a wall on one side", "box 10500 0 -50000 11000 3000 50000\n", 10},
		{"a near wall", "box 550 0 -50000 1000 3000 50000\n", 0},
		{"in a solid", "box -1000 0 -1000 1000 3000 1000\n", 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		LinkGame game({{0, 300, 0}, {300, 300, 0}}, c.solids);
		game.Node(0).isSelected = true;
		game.Node(0).roomRadius = game.Node(1).roomRadius = 7;
		game.Editor().CalcRoomRadius();
		CHECK(game.Node(0).roomRadius == c.radius);
		CHECK(game.Node(1).roomRadius == 7);
		game.Editor().currentNode = 1;
		CHECK(game.Editor().SetRoomRadius({300, 300, 123456}) == 123);
		CHECK(game.Editor().SetRoomRadius({300, 300, 300000}) == 255);
		CHECK(game.Node(0).roomRadius == 255);
	}
}

TEST_CASE("links that pass a node closely are selected for another try") {
	const struct {
		const char* what;
		QVec3 between;
		bool isLinked, hasNearer, isConflict;
	} cases[] = {
		{"beside the way", {2000, 300, 500}, false, false, true},
		{"linked to the end itself", {2000, 300, 500}, true, false, false},
		{"another is nearer", {2000, 300, 500}, false, true, false},
		{"too far aside", {1000, 300, 1700}, false, false, false},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		LinkGame game({{0, 300, 0}, {4000, 300, 0}, c.between});
		game.Link(0, 1);
		if (c.isLinked) {
			game.Link(2, 1);
		}
		if (c.hasNearer) {
			game.AddNodes({{2000, 300, -400}});
			game.Link(3, 1);
		}
		game.Node(2).isSelected = true;
		game.Editor().AddCorrectingNodes();
		CHECK(game.Selected().size() == (c.isConflict ? 3 : 0));
	}
}

TEST_CASE("a rising link must not run into a wall that faces it") {
	const struct {
		QVec3 to;
		bool isKept;
	} cases[] = {
		{{2000, 399, 0}, true}, // not steep enough to look
		{{2000, 400, 0}, false},
		{{900, 400, 0}, true},
		{{2000, 400, 1200}, true}, // aslant
	};
	LinkGame game({{0, 300, 0}, {}}, "box 1000 0 -9000 1500 350 9000\n");
	for (const auto& c : cases) {
		game.Node(1).pos = c.to;
		CHECK(TestClimbLink(game.Node(0), game.Node(1)) == c.isKept);
	}
	game.Link(0, 1);
	const TEditLink* only = game.Node(0).linkHead;
	CHECK(game.Editor().FindFarthestLink(game.Node(0)) == only);
	CHECK(!game.Editor().FindFarthestLink(game.Node(1)));
}

TEST_CASE("a ledge beside a ramp can only be left") {
	LinkGame game({{-1200, 1300, -3400}, {800, 1300, 600}},
	              "box -9000 0 -9000 0 1000 9000\nbox 0 0 0 9000 1000 9000\nramp 0 0 -2000 9000 1000 0 up +z\n");
	game.Run("linkallnodes");
	game.Run("linkotherlink testdiff");
	REQUIRE(game.Find(0, 1));
	CHECK((game.Find(0, 1)->flags & NLF_DIFF) != 0);
	CHECK(!game.Find(1, 0));
}

TEST_CASE("no way cuts the corner of a pit beside the end of a bridge, but one leads over a crack") {
	static constexpr const char* BRIDGE = "box -9000 0 -9000 1500 1000 9000\nbox 1500 0 -600 9000 1000 600\n";
	static constexpr const char* CRACK = "box -9000 0 -9000 1500 1000 9000\nbox 1800 0 -9000 9000 1000 9000\n";
	for (const char* ground : {BRIDGE, CRACK}) {
		LinkGame game({{3000, 1300, 0}, {-1000, 1300, -1950}}, ground);
		game.Run("linkallnodes");
		CHECK(game.CountLinks() == (ground == CRACK ? 2 : 0));
	}
}

TEST_CASE("no way leads up over a bench on the steps of a stand") {
	LinkGame game(
		{{1000, 300, 600}, {-3500, 1200, 3600}},
		"box -8000 0 0 0 300 4500\nbox -8000 0 1500 0 600 4500\nbox -8000 0 3000 0 900 4500\nbox -8000 600 2650 -2000 1000 3000\n");
	game.Run("linkallnodes");
	game.Run("linkotherlink testdiff");
	CHECK(!game.Find(0, 1));
}
