#include "tests/ai/behaviours/hunt_game.h"

TEST_CASE_FIXTURE(HuntGame, "A direct attack runs along the nodes up to the enemy") {
	CHECK(Run("directattack", 20) == ebrGoalReached);
	CHECK(Walked() > 6 * STEP);
}

TEST_CASE_FIXTURE(HuntGame, "It ends at the last node before a place that nobody can pass") {
	ground.nodes[6].FindLink(7)->flags |= NLF_FAKE;
	ground.nodes[7].FindLink(6)->flags |= NLF_FAKE;
	CHECK(Run("directattack", 20) == ebrTargetBeyondReach);
	CHECK(Walked() > 5 * STEP);
	CHECK(Walked() < 7 * STEP);
}

TEST_CASE_FIXTURE(HuntGame, "An enemy who moves away is followed") {
	REQUIRE(Run("directattack", 2) == 0);
	enemy.origin = ground.nodes[0].pos;
	TellOfEnemy();
	const f32 turned = Walked();
	bool runs = true;
	for (i32 frame = 0; runs && frame < 400; frame++) {
		g_nAIFrame++;
		g_fAITime += g_fAIFrameTime;
		runs = attack->Evaluate();
		Place(hunter, hunter.origin + Normalized(static_cast<CTAIBaseBehavior*>(attack)->m_vResultForce) * 250);
	}
	CHECK(turned > 2 * STEP);
	CHECK(attack->TakeResult() == ebrGoalReached);
	CHECK(Walked() < 2 * STEP); // one link away is near enough
}

TEST_CASE_FIXTURE(HuntGame, "An attacker who loses the way to the enemy looks round before he shoots again") {
	REQUIRE(Run("directattack", 1) == 0);
	hunter.m_nEnemyRecord = -1;
	attack->SignalEnemyChanged(); // makes him plan again
	hunter.m_pAttackBrain->m_nAimModeRequest = 0;
	g_nAIFrame++;
	CHECK(attack->Evaluate());
	CHECK(hunter.m_pAttackBrain->m_nAimModeRequest == 0);
}
