// Cover, reloads and pistols.
#include "tests/ai/behaviours/behavior_game.h"
#include "tests/ai/behaviours/hunt_game.h"

TEST_CASE_FIXTURE(HuntGame, "He runs to the cover that is free") {
	CHECK(Run("movetosaferexact 1 (1500 0 0) 0 30000 movetowaiting", 1) == ebrPathNotFound);
	attack->Stop();
	DeleteBehavior(attack);

	hunter.m_dwAnimAvailability |= AIAA_HASWALLSTAY;
	TNavTactic tactic{{1, 0, 0}, 1000, NTF_WALL_SAFER, 0};
	TNavNode& cover = ground.nodes[4];
	cover.tactics = &tactic;
	cover.tacticCount = 1;
	cover.flags |= NNF_COVER;
	CHECK(Run("movetosaferexact 1 (1500 0 0) 0 30000 movetowaiting", 15) == ebrGoalReached);
	CHECK(Walked() == doctest::Approx(4 * STEP).epsilon(0.05));
	CHECK(hunter.m_pAttackBrain->m_dwEnabledTypes == u32(-1) - (1u << EAT_GRENADE));
	attack->Stop();
	CHECK(hunter.m_pAttackBrain->m_dwEnabledTypes == u32(-1));
}

TEST_CASE_FIXTURE(BehaviorGame, "Without guns nobody reloads or draws one") {
	for (const char* line : {"reloading", "pistoluse", "pistoluse loseweapon"}) {
		Start(line);
		CHECK(!isRunning);
		CHECK(actor.m_pRootBehavior->TakeResult() == ebrResultError);
	}
}
