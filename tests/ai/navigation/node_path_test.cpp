#include <doctest/doctest.h>

#include <memory>

#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/squads/tai_master.h"
#include "tests/ai/navigation/path_game.h"

namespace {

// A row of nodes, 1000 from one to the next, which turns by an angle at each.
struct RowGame : PathGame {
	std::unique_ptr<CTAIMaster> squad = std::make_unique<CTAIMaster>();

	explicit RowGame(i32 count, std::vector<f32> turns = {}) {
		std::vector<QVec3> places(1);
		std::vector<Link> links;
		turns.resize(size_t(count));
		f32 heading = 0;
		for (i32 i = 1; i < count; i++) {
			heading += turns[size_t(i - 1)];
			// Heights don't count as turns.
			places.push_back(places.back() + AngleForward({0, heading, 0}) * 1000 + QVec3{0, 50, 0});
			links.push_back({i - 1, i, 0, 1100});
		}
		Draw(places, links);
	}
	CNodePath* FindPath(i32 start, i32 goal) {
		TNodeSearch<TNodeMovement> search;
		search.m_pStartNode = &ground.nodes[start];
		search.m_pGoalNode = &ground.nodes[goal];
		CNodePath* path = search.Search(squad.get());
		REQUIRE(path);
		return path;
	}
	// How often the squad's paths pass each node.
	Ids Visits() const {
		Ids visits(squad->m_NodeUse, squad->m_NodeUse + ground.nodeCount);
		return visits;
	}
};

} // namespace

TEST_CASE("an actor walks a path, which its squad counts from the node ahead on") {
	RowGame game(4);
	CNodePath* path = game.FindPath(0, 3);
	CNodePath* other = game.FindPath(1, 2);
	CHECK(game.Visits() == Ids{1, 2, 2, 1});
	CHECK(path->m_fTotalLength == 3300);

	CHECK(path->Advance()->id == 0);
	CHECK(path->Advance()->id == 1);
	CHECK(path->m_fTravelled == doctest::Approx(Distance({}, {1000, 50, 0})));
	CHECK(path->Advance()->id == 2);
	CHECK(game.Visits() == Ids{0, 1, 2, 1});
	ReleasePath(path);
	CHECK(game.Visits() == Ids{0, 1, 1, 0});

	other->ReleaseVisits();
	CHECK(game.Visits() == Ids{0, 0, 0, 0});
	other->Advance();
	CHECK(other->Advance()->id == 2);
	CHECK(other->Advance() == nullptr);
	CHECK(other->m_nCursor == 2);
}

TEST_CASE("a path knows the first door ahead") {
	RowGame game(5);
	for (const i32 node : {1, 2, 3, 4}) {
		game.ground.nodes[node].flags |= NNF_DOOR;
	}
	for (const i32 node : {2, 3}) {
		game.ground.nodes[node].links->flags |= NLF_DOOR;
		game.ground.nodes[node].links->door = u16(70 + node);
	}
	CNodePath* path = game.FindPath(0, 4);
	for (const i32 door : {72, 72, 72, 72, 72, 73}) {
		CHECK(path->m_Door.IsAt(door));
		path->Advance();
	}
}

TEST_CASE("how far the way ahead goes on without a sharp turn") {
	const struct {
		std::vector<f32> turns;
		i32 handedOut;
		f32 length;
		i32 end;
	} cases[] = {
		{{0, 59, 59, 59}, 1, 4000, 3}, {{0, 59, 61, 0}, 1, 2000, 1}, {{0, 59, 61, 0}, 3, 0, 0},
		{{61, 0, 0, 0}, 1, 0, 0},      {{0, 0, 0, 0}, 5, 0, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.length);
		RowGame game(5, c.turns);
		CNodePath* path = game.FindPath(0, 4);
		for (i32 i = 0; i < c.handedOut; i++) {
			path->Advance();
		}
		// The actor comes along the last segment, or from behind the start.
		const QVec3 from = c.handedOut > 1 ? path->m_ppNodes[c.handedOut - 2]->pos : QVec3{-1000, 0, 0};
		path->StraightAheadLength(from);
		CHECK(path->m_fStraightLength == doctest::Approx(c.length));
		CHECK(path->m_nStraightEnd == c.end);
	}
}

TEST_CASE("ai_debugloadpath puts the path of a file in the place of the one that was found") {
	const struct {
		const char* file;
		Ids nodes;
	} cases[] = {
		{"3 1 2 3", {1, 2, 3}}, {"3 1 2 0", {1, 2}},       {"5 2\n3", {2, 3}},
		{"0 1", {0, 1, 2, 3}},  {"10001 1", {0, 1, 2, 3}}, {"2 9 1", {0, 1, 2, 3}},
	};
	for (const auto& c : cases) {
		CAPTURE(c.file);
		RowGame game(4);
		game.Write("way.txt", c.file);
		gm->pConsole->SetVariableString("ai_debugloadpath", "way.txt");
		TNodeSearch<TNodeMovement> search;
		CHECK(game.Find(search, 0, 3) == c.nodes);
		CHECK(game.Find(search, 0, 3) == c.nodes);
		// Behind a point the name counts once.
		gm->pConsole->SetVariableString("ai_debugloadpath", ".way.txt");
		CHECK(game.Find(search, 0, 3) == c.nodes);
		CHECK(game.Find(search, 0, 3) == Ids{0, 1, 2, 3});
		ReleasePath(game.FindPath(0, 3));
		CHECK(game.Visits() == Ids{0, 0, 0, 0});
	}
}

TEST_CASE("a saved path comes back, but only on the graph that it was found on") {
	RowGame game(4);
	CNodePath* path = game.FindPath(0, 3);
	path->Advance();
	path->Advance();
	path->StraightAheadLength({});
	CMedia saved(false);
	REQUIRE(saved.OpenForWrite("path", "sav"));
	path->Archive(saved);
	saved.Close();

	const auto load = [](CNodePath* loaded) {
		CMedia media(false);
		REQUIRE(media.OpenForRead("path", "sav"));
		loaded->Archive(media);
		media.Close();
		CHECK(!media.failed);
	};
	CNodePath* loaded = AllocPath();
	load(loaded);
	CHECK(loaded->m_nCount == 4);
	CHECK(std::equal(loaded->m_ppNodes, loaded->m_ppNodes + 4, path->m_ppNodes));
	CHECK(loaded->m_nCursor == 2);
	CHECK(loaded->m_fTotalLength == path->m_fTotalLength);
	CHECK(loaded->m_fStraightLength == path->m_fStraightLength);
	CHECK(loaded->m_nStraightEnd == path->m_nStraightEnd);
	CHECK(loaded->Advance()->id == 2);

	game.Draw({{}, {}});
	CNodePath* lost = AllocPath();
	load(lost);
	CHECK(lost->m_nCount == 0);
	CHECK(lost->Advance() == nullptr);
}
