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

TEST_CASE_FIXTURE(BehaviorGame, "Without a gun nobody reloads, and a rope needs both hands") {
	CAttackBrain& brain = *actor.m_pAttackBrain;
	const u32 enabled = brain.m_dwEnabledTypes;
	Start("reloading");
	CHECK(!isRunning);
	CHECK(actor.m_pRootBehavior->TakeResult() == ebrResultError);
	actor.m_nMoveType = EMT_MOVE_ROPEDOWN;
	Start("pistoluse");
	CHECK(!isRunning);
	actor.m_nMoveType = EMT_MOVE_WALK;
	brain.m_dwEnabledTypes = 1u << EAT_RIFLE;
	Start("pistoluse");
	REQUIRE(isRunning);
	CHECK((brain.m_dwEnabledTypes & 1u << EAT_PISTOL) != 0);
	EndRoot();
	CHECK(brain.m_dwEnabledTypes == 1u << EAT_RIFLE);
	brain.m_dwEnabledTypes = enabled;
}
