#include <doctest/doctest.h>

#include "game/ai/actor/actor.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/ai_cvars.h"
#include "tests/ai/navigation/path_game.h"

TEST_CASE("searches avoid locked links, unless the detour is too long") {
	PathGame game;
	game.DrawDetour();
	TNodeSearch<TPositionMovement> search;
	CHECK(game.Find(search, 0, 2) == Ids{0, 1, 2});
	CHECK(search.m_fResultLength == 2000);

	const BBox crate = {{1400, -100, -100}, {1600, 100, 100}};
	CLinkLocker first, second;
	first.Lock(crate, {});
	CHECK(game.Find(search, 0, 2) == Ids{0, 3, 2});
	CHECK(search.m_fResultLength == doctest::Approx(3605.55));

	game.Type("setunpassablecost 2");
	CHECK(game.Find(search, 0, 2) == Ids{0, 1, 2});
	game.Type("setunpassablecost 500");

	second.Lock(crate, {});
	first.Unlock();
	CHECK(game.Find(search, 0, 2) == Ids{0, 3, 2});
	second.Unlock();
	CHECK(game.Find(search, 0, 2) == Ids{0, 1, 2});
}

TEST_CASE("the results of a search apart from the path") {
	PathGame game;
	game.DrawDetour();
	game.ground.nodes[1].FindLink(2)->length = 5000; // a bend that the nodes don't show
	const struct {
		u16 option;
		i32 goal;
		i32 node;
		f32 length;
	} cases[] = {
		{NSO_GOAL_ONLY, 2, 2, 0},  {NSO_LENGTH_ONLY, 1, 1, 1000}, {NSO_LENGTH_ONLY, 2, 2, 3605.55f},
		{NSO_FIRST_STEP, 2, 3, 0}, {NSO_FIRST_STEP, 0, 0, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.option);
		CAPTURE(c.goal);
		TNodeSearch<TNodeMovement> search;
		search.m_wOptions |= c.option;
		CHECK(game.Find(search, 0, c.goal).empty());
		CHECK(search.m_pStartNode->id == c.node);
		CHECK(search.m_fResultLength == doctest::Approx(c.length));
		CHECK(g_nSearchNesting == 0);
	}
}

TEST_CASE("a search without a way, or without an end, finds nothing") {
	PathGame game;
	game.Draw({{0, 0, 0}, {1000, 0, 0}, {2000, 0, 0}}, {{0, 1}, {1, 0}});
	TNodeSearch<TNodeMovement> search;
	CHECK(game.Find(search, 0, 2).empty());
	CHECK(search.m_fResultLength == -1);
	CHECK(g_nSearchNesting == 0);
	CHECK(game.Find(search, 0, 1) == Ids{0, 1});
	CHECK(game.Find(search, 0, 0) == Ids{0});
	// With parts that know each other there is no search at all.
	game.ground.NumberParts();
	const u32 searches = game.ground.searchStamp;
	CHECK(game.Find(search, 0, 2).empty());
	CHECK(game.ground.searchStamp == searches);
	CHECK(game.Find(search, 0, 1) == Ids{0, 1});

	search.m_pGoalNode = nullptr;
	CHECK(search.Search(nullptr) == nullptr);
	CHECK(search.m_fResultLength == -1);
}

TEST_CASE("only a way that is shorter by more than a tenth replaces the one before, also at a closed node") {
	// The way over 1 looks long, and node 2 is closed before it is found to be shorter.
	const struct {
		f32 detour;
		Ids path;
	} cases[] = {{500, {0, 1, 2, 3}}, {899.75f, {0, 1, 2, 3}}, {900, {0, 2, 3}}};
	for (const auto& c : cases) {
		CAPTURE(c.detour);
		PathGame game;
		game.Draw({{0, 0, 0}, {0, 0, 9000}, {5000, 0, 0}, {9000, 0, 0}},
		          {{0, 1, 0, 100}, {0, 2, 0, 1000.0625f}, {1, 2, 0, c.detour}, {2, 3, 0, 9000}});
		TNodeSearch<TNodeMovement> search;
		CHECK(game.Find(search, 0, 3) == c.path);
	}
}

TEST_CASE("without a free path a search finds none") {
	PathGame game;
	game.DrawDetour();
	FreePathCache();
	InitPathCache(2);
	TNodeSearch<TNodeMovement> search;
	search.m_pStartNode = &game.ground.nodes[0];
	search.m_pGoalNode = &game.ground.nodes[2];
	CNodePath* held[] = {search.Search(nullptr), search.Search(nullptr)};
	REQUIRE((held[0] && held[1]));
	CHECK(search.Search(nullptr) == nullptr);
	CHECK(search.m_fResultLength == -1);
	CHECK(game.Printed("Cant allocate path"));
	ReleasePath(held[0]);
	CHECK(game.Find(search, 0, 2) == Ids{0, 1, 2});

	DestroyPath(held[0]);
	CHECK(game.Printed("Destroy path is failed"));
	InitPathCache(3);
	CHECK(game.Printed("Path cache already initialized"));
}

TEST_CASE("some things close a link, others make it expensive") {
	PathGame game;
	game.DrawDetour();
	TNavLink& link = *game.ground.nodes[0].FindLink(1);
	link.badCount = 2;
	TNavNode& target = game.ground.nodes[1];
	TNodeState& state = game.ground.states[1];
	CActor& actor = static_cast<CActor&>(*game.Add(ET_ACTOR));
	CEntity& door = *game.Add(ET_DOOR);
	actor.localBox = {{-300, 0, -500}, {300, 1600, 500}};
	actor.m_DuckedBox = {{-300, 0, -500}, {300, 900, 500}};
	link.door = u16(door.dwNumber);

	struct Cost {
		PathGame& game;
		CActor& actor;
		const TNavLink& link;
		f32 operator()() const {
			CNodeSearchBase search;
			search.m_pStartNode = &game.ground.nodes[0];
			search.SetActorBounds(actor);
			return search.TestLink(game.ground.nodes[0], link);
		}
	} cost{game, actor, link};
	CHECK(cost() == 2000);

	SUBCASE("kinds of links") {
		link.flags |= NLF_FAKE;
		CHECK(cost() == NO_WAY);
		link.flags = NLF_JUMP;
		CHECK(cost() == NO_WAY);
		actor.m_dwActorSettings = AIAP_ALLOWJUMP;
		CHECK(cost() == 2000);
		link.flags = NLF_CLIMBHI;
		CHECK(cost() == 2000);
		actor.m_dwActorSettings = AIAP_NOCLIMB;
		CHECK(cost() == NO_WAY);
	}
	SUBCASE("doors") {
		door.m_dwState |= ESB_LOCKED;
		CHECK(cost() == 2000);
		link.flags |= NLF_DOOR;
		CHECK(cost() == NO_WAY);
		link.door = 0xFFFF;
		CHECK(cost() == 2000);
	}
	SUBCASE("locks") {
		game.ground.LockLink(link);
		CHECK(cost() == 1000 * 500);
		state.SetUnPassable(5, NO_ENTITY);
		CHECK(cost() == 2 * 1000 * 500);
		state.Lock();
		CHECK(cost() == NO_WAY);
		TNodeSearch<TNodeMovement> search;
		search.m_pStartNode = &game.ground.nodes[0];
		search.m_pGoalNode = &target;
		search.PrepareLocksIf(false);
		CHECK(search.m_wOptions == NSO_AVOID_LOCKED);
		search.PrepareLocksIf(true);
		CHECK(search.m_wOptions == 0);
	}
	SUBCASE("sizes") {
		target.height = 1000;
		CHECK(cost() == 1000 * 500);
		link.passableWidth = 999;
		CHECK(cost() == 2 * 1000 * 500);
		link.passableWidth = 1000;
		target.radius = 707;
		actor.m_dwActorSettings = AIAP_ALLOWDUCK;
		CHECK(cost() == 1000 * 500);
		target.radius = 708;
		CHECK(cost() == 2000);
		target.radius = 0;
		link.flags |= NLF_COOL;
		CHECK(cost() == 2000);
		link.flags = 0;
		gm->pConsole->SetVariableInt("ai_ignorepathsbounds", 1);
		CHECK(cost() == 2000);
		gm->pConsole->SetVariableInt("ai_ignorepathsbounds", 0);
		gm->pConsole->SetVariableInt("g_gamemode", 2);
		CHECK(cost() == 2000);
	}
}

TEST_CASE("commands that measure searches") {
	PathGame game;
	game.DrawDetour();
	const struct {
		const char* line;
		const char* answer;
	} cases[] = {
		{"findpath 0 4", "Bad node index"},
		{"findpath -1 0", "Bad node index"},
		{"findpath 0", "Too small arguments"},
		{"findpath 0 2", "; norm 0."},
		{"findstatistic", "NO FIND STATISTIC"},
		{"setunpassablecost", "Usage: setunpassablecost <cost>"},
		{"setsafeanglelimit 5", "Usage: setsafeanglelimit <angle for common safer> <angle for anim safer>"},
	};
	for (const auto& c : cases) {
		game.recorder.Clear();
		game.Type(c.line);
		CHECK_MESSAGE(game.Printed(c.answer), game.Lines());
	}
}
