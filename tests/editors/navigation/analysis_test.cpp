// The automatic builder: nodes that spread, keep off walls and drops, and get their ways.
#include "game/ai/navigation/search/path_length.h"
#include "tests/editors/navigation/link_game.h"

struct AnalysisGame : LinkGame {
	using LinkGame::LinkGame;

	void Frames(i32 count) {
		for (i32 i = 0; i < count; i++) {
			Editor().AnalyzeStep();
		}
	}
	i32 Count() { return Editor().nodes.GetCount(); }
};

TEST_CASE("one node fills a floor with others") {
	AnalysisGame game({{0, 300, 0}});
	game.Set("nd_analizespeed", "1");
	game.Run("analizeworld spawn");
	game.Frames(1);
	CHECK(game.Count() == 9);
	for (i32 id : game.Editor().nodes) {
		const QVec3& place = game.Node(id).pos;
		CAPTURE(id);
		CHECK(std::abs(std::remainder(place.x, 2000)) < 1);
		CHECK(std::abs(place.y - 300) < 1);
		CHECK(std::abs(std::remainder(place.z, 2000)) < 1);
	}
	game.Frames(1);
	CHECK(game.Count() == 14);
	game.Run("analizeworld relax");
	game.Frames(5);
	CHECK(game.Count() == 14);
	game.Set("nd_analizelimit", "30");
	game.Set("nd_analizespeed", "100");
	game.Run("analizeworld spawn");
	game.Frames(5);
	CHECK(game.Count() > 14 + 30);
	CHECK(game.Count() < 14 + 30 + 16);
	CHECK(game.Editor().analysisMode == ANM_RELAX);
}

TEST_CASE("a graph made from nine nodes leads from corner to corner, also after a load") {
	AnalysisGame game({{0, 300, 0}});
	game.Set("nd_analizespeed", "1");
	game.Run("analizeworld spawn");
	game.Frames(1);
	game.Run("initpaths");
	CHECK(game.CountLinks() == 56); // 5 at a corner, 7 at an edge, 8 in the middle
	game.CheckLinks();
	game.Run("accepteditnodes sort");
	for (const char* line : {"savenodes", "loadnodes"}) {
		TNavNode *from = g_pGroundNodes->FindNode({-2000, 0, -2000}), *to = g_pGroundNodes->FindNode({2000, 0, 2000});
		REQUIRE(from);
		CHECK(from->linkCount == 5);
		CHECK(PathLength(from, to, false) == doctest::Approx(5656.85));
		game.Run(line);
	}
}

TEST_CASE("no node hangs over the edge of a terrace") {
	AnalysisGame game({{0, 1800, 0}}, "box -9000 0 -9000 1800 1500 9000\n");
	game.Set("nd_analizelimit", "60");
	game.Run("analizeworld spawn");
	game.Frames(20);
	for (i32 id : game.Editor().nodes) {
		const QVec3& place = game.Node(id).pos;
		CAPTURE(place.x);
		CHECK((place.y > 1000) == (place.x <= 1800));
	}
}

TEST_CASE("ways over a kerb lead up and down") {
	AnalysisGame game({{0, 300, 0}}, "box 3000 0 -9000 9000 150 9000\n");
	game.Set("nd_analizelimit", "60");
	game.Run("analizeworld spawn");
	game.Frames(20);
	game.Run("initpaths");
	i32 overKerb = 0;
	for (i32 id : game.Editor().nodes) {
		for (const TEditLink* link = game.Node(id).linkHead; link; link = link->next) {
			overKerb += (link->flags & NLF_DIFF) != 0;
			CHECK_MESSAGE(game.Node(link->target).FindLink(game.Node(id)), id << " to " << link->target);
		}
	}
	CHECK(overKerb > 0);
}

TEST_CASE("fly nodes fill the box of the debug entity") {
	AnalysisGame game({{0, 5000, 0}});
	game.Node(0).flags = NNF_FLY;
	game.MoveTo({0, 5000, 0});
	game.designer->localBox = {{-4000, -4000, -4000}, {4000, 4000, 4000}};
	game.Editor().debugEntity = game.designer->GetRef();
	game.Run("analizeworld spawnflynodes");
	game.Frames(10);
	CHECK(game.Count() == 27);
	CHECK(game.Editor().analysisMode == ANM_RELAX);
	CHECK(game.Node(26).flags == (NNF_FLY | NNF_ANALYZE));
}

TEST_CASE("nodes move away from walls and from each other, and stay off drops") {
	const std::string wall = "box 1000 0 -9000 1200 9000 9000\n";
	SUBCASE("out of a wall") {
		AnalysisGame game({{700, 300, 0}, {-20000, 300, 0}}, wall);
		game.Run("analizeworld digup");
		game.Frames(1);
		CHECK(game.Node(0).pos.x < 700);
		CHECK(std::abs(game.Node(0).pos.z) < 1);
		CHECK(game.Node(1).pos == QVec3{-20000, 300, 0});
		CHECK(game.Editor().analysisMode == ANM_RELAX);
	}
	SUBCASE("from a wall and a neighbour") {
		AnalysisGame game({{0, 300, 0}, {-20000, 300, 0}, {-20000, 300, 1000}, {-20000, 300, 2000}}, wall);
		for (i32 id : {0, 1, 2}) {
			game.Node(id).flags |= NNF_ANALYZE; // others stay where they are
		}
		game.Run("analizeworld");
		game.Frames(3);
		CHECK(game.Node(0).pos.x < -50);
		CHECK(game.Node(1).pos.z < -50);
		CHECK(game.Node(3).pos == QVec3{-20000, 300, 2000});
		CHECK(game.Editor().analysisMode == ANM_ALIGN);
	}
	SUBCASE("at the edge of a terrace") {
		AnalysisGame game({{100, 1800, 0}, {900, 1800, 0}}, "box 0 0 -9000 9000 1500 9000\n");
		game.Node(0).flags |= NNF_ANALYZE;
		game.Set("nd_analizespeed", "1");
		game.Run("analizeworld align");
		game.Frames(2); // the first finds where to begin
		CHECK(game.Node(0).pos == QVec3{100, 1800, 0});
		CHECK((game.Node(0).flags & NNF_EDGE));
		CHECK(game.Node(0).edge.x > 100);
	}
}

TEST_CASE("the builder's commands report what is missing") {
	AnalysisGame game({{0, 300, 0}});
	const struct {
		const char* line;
		const char* answer;
	} cases[] = {
		{"analizeworld sideways", "  spawnflynodes"},
		{"doormanipulate <auto>", "Too small parameters"},
		{"doormanipulate nobody lock", "Bad entity name"},
	};
	for (const auto& c : cases) {
		game.Run(c.line);
		CHECK_MESSAGE(game.Printed(c.answer), c.line);
	}
}
