#include <doctest/doctest.h>

#include "game/ai/navigation/goal_criteria.h"
#include "game/ai/navigation/link_locker.h"
#include "game/ai/navigation/node_path.h"
#include "game/ai/navigation/open_list.h"
#include "tests/ai/navigation/path_game.h"

TEST_CASE("lockers send searches round what they lock, unless the way round is too long") {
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

	const f32 usualCost = GetUnpassableCost();
	SetUnpassableCost(2);
	CHECK(game.Find(search, 0, 2) == Ids{0, 1, 2});
	SetUnpassableCost(usualCost);

	second.Lock(crate, {});
	first.Unlock();
	CHECK(game.Find(search, 0, 2) == Ids{0, 3, 2});
	second.Unlock();
	CHECK(game.Find(search, 0, 2) == Ids{0, 1, 2});
}

TEST_CASE("what a search answers besides a path") {
	PathGame game;
	game.DrawDetour();
	game.ground.nodes[1].FindLink(2)->length = 5000;     // a bend that the nodes don't show
	const struct {
		u16 option;
		i32 goal;
		i32 node;
		f32 length;
	} cases[] = {
		{NSO_GOAL_ONLY, 2, 2, 0},
		{NSO_LENGTH_ONLY, 1, 1, 1000},
		{NSO_LENGTH_ONLY, 2, 2, 3605.55f},
		{NSO_FIRST_STEP, 2, 3, 0},
		{NSO_FIRST_STEP, 0, 0, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.option);
		CAPTURE(c.goal);
		TNodeSearch<TNodeMovement> search;
		search.m_wOptions |= c.option;
		search.m_pStartNode = &game.ground.nodes[0];
		search.m_pGoalNode = &game.ground.nodes[c.goal];
		CHECK(search.Search(nullptr) == nullptr);
		CHECK(search.m_pStartNode->id == c.node);
		CHECK(search.m_fResultLength == doctest::Approx(c.length));
		CHECK(g_nSearchNesting == 0);
	}
}
