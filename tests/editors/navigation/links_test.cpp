// Links: by hand, by the automatic test, through the air and through doors.
#include "game/ai/navigation/search/path_length.h"
#include "game/core/tagged_memory.h"
#include "game/editors/navigation/links/passage.h"
#include "tests/editors/navigation/link_game.h"

TEST_CASE("a designer links nodes by hand") {
	LinkGame game({{0, 200, 0}, {2000, 200, 0}});
	game.Run("setnodelink set oneway");
	CHECK(game.CountLinks() == 0); // there is no current node
	game.LinkFromFirst("setfasttested twoway jump");
	game.Run("setnodelink printinfo twoway");
	const std::string back = "Link 1 -> 0; len: 2000; width: 686; height: 4002; flags jump all";
	const std::string there = "Link 0 -> 1; len: 2000; width: 686; height: 4002; flags jump all";
	CHECK_MESSAGE(game.Lines().find(back) < game.Lines().find(there), game.Lines());

	const struct {
		const char* words;
		i32 there, back; // flags; -1 without a link
	} cases[] = {
		{"setflags oneway cool diff", 0x8016, 0x8002},
		{"unsetflags twoway jump diff", 0x8004, 0x8000},
		{"unset oneway", -1, 0x8000},
		{"setflags twoway climbhi", -1, 0x8200},
		{"setnontested oneway jump all door", 0xFFF7, 0x8200}, // without the door, which isn't there
		{"set twoway idle", 0xFFF7, 0x8200},                   // the flag is called noidle
		{"set sideways", 0xFFF7, 0x8200},
		{"unset twoway", -1, -1},
	};
	for (const auto& c : cases) {
		CAPTURE(c.words);
		game.LinkFromFirst(c.words);
		const TEditLink *there = game.Find(0, 1), *back = game.Find(1, 0);
		CHECK((there ? there->flags : -1) == c.there);
		CHECK((back ? back->flags : -1) == c.back);
		game.CheckLinks();
	}
}

TEST_CASE("the free width and height of a way") {
	const struct {
		const char* what;
		const char* solids;
		i32 radius;
		f32 end;
		const char* words;
		i32 width, height;
	} cases[] = {
		{"open space", "", 3000, 2000, "setfasttested", 4288, 4002},
		{"a gap between walls", "box 900 0 350 1100 9000 9000\nbox 900 0 -9000 1100 9000 -350\n", 3000, 2000, "setfasttested", 688, 4002},
		{"a low passage", "box 900 1200 -9000 1100 9000 9000\n", 450, 2000, "setfasttested", 686, 1052},
		{"a wall", "box 900 0 -9000 1100 9000 9000\n", 450, 2000, "setfasttested", 638, 0},
		// The step blocks the straight way, but a walker gets up.
		{"a step, by boxes", "box 1500 0 -9000 9000 300 9000\n", 450, 3000, "setfasttested", 638, 0},
		{"a step, walked up", "box 1500 0 -9000 9000 300 9000\n", 450, 3000, "set", 686, 4002},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		LinkGame game({{0, 100, 0}, {c.end, 100, 0}}, c.solids);
		if (c.end == 3000) {
			game.Node(1).pos.y = 500;
		}
		game.Node(0).radius = game.Node(1).radius = u16(c.radius);
		game.LinkFromFirst(c.words);
		REQUIRE(game.Find(0, 1));
		CHECK(game.Find(0, 1)->passableWidth == c.width);
		CHECK(game.Find(0, 1)->passableHeight == c.height);
		game.Set("nd_linkforcewidth", "500");
		game.LinkFromFirst(c.words);
		CHECK(game.Find(0, 1)->passableWidth == 500);
	}
}

// They begin at x = 1000, and end at 3100 on a floor that is 2000 high.
static std::string Stairs() {
	std::string stairs = "box 3100 0 -9000 9000 2000 9000\n";
	for (i32 i = 1; i < 8; i++) {
		stairs += "box " + std::to_string(700 + i * 300) + " 0 -9000 3100 " + std::to_string(i * 250) + " 9000\n";
	}
	return stairs;
}

TEST_CASE("a trial walk leads over stairs and slopes, both ways") {
	const struct {
		const char* what;
		std::string solids;
		f32 top;
	} cases[] = {
		{"stairs", Stairs(), 2000},
		{"a slope", "ramp 1000 0 -9000 3100 1200 9000 up +x\nbox 3100 0 -9000 9000 1200 9000\n", 1200},
	};
	for (const auto& c : cases) {
		LinkGame game(c.solids);
		const QVec3 low = {800, 300, 0}, high = {3200, c.top + 300, 0};
		const BBox box = PassageBox(638, 1800);
		for (const f32 deviation : {EmulateMoveTest(low, high, box), EmulateMoveTest(high, low, box)}) {
			CAPTURE(c.what);
			CHECK(deviation >= 0);
			CHECK(deviation < 500);
		}
	}
}

TEST_CASE("nobody has to duck below a lintel before stairs") {
	LinkGame game({{-2000, 300, 0}, {2300, 1550, 0}}, Stairs() + "box 300 2200 -9000 500 9000 9000\n");
	game.LinkFromFirst("set twoway");
	REQUIRE(game.Find(1, 0));
	CHECK(game.Find(0, 1)->passableHeight > 1850); // from the node up
	CHECK(game.Find(1, 0)->passableHeight > 1850);
}

TEST_CASE("all nodes get their automatic links") {
	LinkGame game;
	for (i32 i = 0; i < 9; i++) {
		game.AddNodes({{f32(i % 3 - 1) * 2000, 300, f32(i / 3 - 1) * 2000}});
	}
	game.Link(0, 8).passableWidth = 7;
	game.Run("linkallnodes");
	CHECK(game.CountLinks() == 72);
	CHECK(game.Printed("Link time TIMING"));
	CHECK(game.Find(0, 8)->flags == NLF_ALL); // made by hand, but measured anew
	CHECK(game.Find(0, 8)->passableWidth == 686);
	CHECK(game.Find(8, 0)->flags == (NLF_ALL | NLF_AUTO));
	game.CheckLinks();
	game.Node(0).DeleteLink(game.Node(8));
	game.Run("linkallnodes");
	// Ways over a node in the middle go; eight remain there, seven at the edges and five at the corners.
	game.Run("filterlinks");
	CHECK(game.CountLinks() == 56);
	CHECK(game.Node(4).linkCount == 8);
	CHECK(game.Node(1).linkCount == 7);
	CHECK(game.Node(0).linkCount == 5);

	game.Run("linkallnodes");
	game.Run("filterlinks exact");
	CHECK(game.CountLinks() == 56);
	CHECK(!TaggedNew(16, TAG_NAVIGATION)); // its work memory has gone

	game.Run("accepteditnodes sort");
	const auto goAcross = [] { return PathLengthToPosition({-2000, 300, -2000}, {2000, 300, 2000}, false); };
	CHECK(g_pGroundNodes->linkCount == 56);
	CHECK(goAcross() == doctest::Approx(5656.85));
	game.Run("savenodes");
	game.Run("loadnodes");
	CHECK(goAcross() == doctest::Approx(5656.85));
	game.Run("delalllinks");
	CHECK(game.CountLinks() == 0);
}

TEST_CASE("the ground decides about an automatic link") {
	const struct {
		const char* what;
		std::string solids;
		QVec3 to;
		i32 flags; // -1 for no link
	} cases[] = {
		{"flat", "", {3000, 300, 0}, 0x8001},
		{"a low slab", "box 1500 0 -9000 9000 150 9000\n", {3000, 450, 0}, 0x8011},
		{"a high one", "box 1500 0 -9000 9000 400 9000\n", {3000, 700, 0}, -1},
		{"a wall", "box 1500 0 -9000 1600 9000 9000\n", {3000, 300, 0}, -1},
		{"a gap in which people get stuck", "box 1500 0 400 1600 9000 9000\nbox 1500 0 -9000 1600 9000 -400\n", {3000, 300, 0}, -1},
		{"one for people", "box 1500 0 430 1600 9000 9000\nbox 1500 0 -9000 1600 9000 -430\n", {3000, 300, 0}, 0x8001},
		{"two trees", "box 1200 0 400 1500 9000 700\nbox 1620 0 -700 1900 9000 -405\n", {3000, 300, 0}, -1},
		{"too far", "", {9001, 300, 0}, -1},
		{"a ramp beside the way", "ramp 500 0 200 2500 1000 9000 up +x\nbox 2500 0 -9000 9000 1000 9000\n", {3000, 1300, 0}, -1},
		{"stairs, to their edge", Stairs(), {3150, 2300, 0}, 0x8011},
		{"stairs, to a place behind their edge", Stairs(), {3850, 2300, 0}, 0x8011},
		{"stairs with a wall at their end", Stairs() + "box 3200 0 -9000 3300 3000 9000\n", {3600, 2300, 0}, -1},
		{"a steep slope", "ramp 0 0 -9000 1000 1500 9000 up +x\nbox 1000 0 -9000 9000 1500 9000\n", {1400, 1800, 0}, -1},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		LinkGame game({{0, 300, 0}, c.to}, c.solids);
		game.Link(0, 1, NLF_AUTO); // an older one, from when there was a way
		game.Run("linkallnodes");
		for (const auto& [from, to] : {std::pair{0, 1}, std::pair{1, 0}}) {
			const TEditLink* link = game.Find(from, to);
			CHECK((link ? link->flags : -1) == c.flags);
		}
		game.Link(0, 1, NLF_AUTO).length = 0;
		game.Node(0).isSelected = true;
		game.Run("linknodes");
		CHECK(game.Node(0).linkCount == (c.flags == -1 ? 0 : 1));
	}
}

TEST_CASE("a link stays as long as one of its directions has no other way") {
	LinkGame game({{0, 300, 0}, {2000, 300, 0}, {4000, 300, 0}});
	for (const auto& [from, to] : {std::pair{0, 2}, std::pair{2, 0}, std::pair{0, 1}, std::pair{1, 2}}) {
		game.Link(from, to, NLF_AUTO);
	}
	game.Run("filterlinks");
	CHECK(game.CountLinks() == 4);
	game.Link(2, 1, NLF_AUTO);
	game.Link(1, 0, NLF_AUTO);
	game.Run("filterlinks");
	CHECK(game.CountLinks() == 4);
	CHECK(!game.Find(0, 2));
}

TEST_CASE("a node on the ground keeps its sixteen shortest links") {
	LinkGame game({{0, 300, 0}});
	for (i32 i = 20; i > 0; i--) {
		const f32 angle = f32(i) * 0.3f, distance = 2000 + f32(i) * 100;
		game.AddNodes({{distance * std::cos(angle), 300, distance * std::sin(angle)}});
	}
	game.Node(0).isSelected = true;
	game.Run("linknodes");
	CHECK(game.Node(0).linkCount == 16);
	CHECK(game.Node(0).linkHead->length == doctest::Approx(2100));
	CHECK(game.Node(0).linkTail->length == doctest::Approx(3600));
	game.CheckLinks();
}

TEST_CASE("fly nodes are linked through the air") {
	for (const bool hasWall : {false, true}) {
		LinkGame game(hasWall ? "box 1500 0 -9000 1600 9000 9000\n" : "");
		game.MoveTo({0, 300, 20000});
		game.AddNodes({{0, 1000, 0}, {3000, 1000, 0}, {1000, 300, 0}});
		game.Node(0).flags = game.Node(1).flags = NNF_FLY;
		game.Run("linkflynodes");
		CHECK(game.CountLinks() == (hasWall ? 0 : 2));
		if (hasWall) {
			continue;
		}
		const TEditLink& link = *game.Find(0, 1);
		CHECK(link.flags == 0x8810);
		CHECK(link.passableWidth == 636);
		CHECK(link.passableHeight == 1000);
		CHECK(link.length == 3000);
		game.Set("nd_linklengthmax", "2000");
		game.Run("linkflynodes selected");
		CHECK(game.CountLinks() == 2);
		game.Run("linkflynodes");
		CHECK(game.CountLinks() == 0);
	}
}

TEST_CASE("selected nodes of different height are linked to the nearest") {
	const struct {
		const char* words;
		i32 links;
		i32 from, to;
	} cases[] = {
		{"updown climblow", 1, 2, 0}, {"downup climblow", 2, 0, 2}, {"both climblow", 3, 1, 2},
		{"clear climblow", 0, 1, 2},  {"sideways", 0, 0, 0},        {"both unknown", 0, 0, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.words);
		// The two at the floor are too even for a link between them.
		LinkGame game({{0, 300, 0}, {5000, 300, 0}, {2000, 1300, 0}});
		for (i32 id = 0; id < 3; id++) {
			game.Node(id).isSelected = true;
		}
		game.Run(std::string("linkselectednodes ") + c.words);
		CHECK(game.CountLinks() == c.links);
		if (c.links) {
			REQUIRE(game.Find(c.from, c.to));
			CHECK(game.Find(c.from, c.to)->flags == (NLF_ALL | NLF_CLIMBLOW));
		}
		game.Run("linkselectednodes clear climblow");
		CHECK(game.CountLinks() == 0);
	}
}
