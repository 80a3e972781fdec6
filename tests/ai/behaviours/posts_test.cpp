// Behaviours that keep a post: at a wall, around a marker, and with empty hands.
#include <string>

#include "tests/ai/behaviours/hunt_game.h"

// The hunter's first node lies behind a wall that covers him from the enemy.
struct WallPostGame : HuntGame {
	TNavTactic wall{{1, 0, 0}, 1000, NTF_WALL_SAFER | NTF_LEFT, 0};
	CEntity& marker = *Add(ET_CUSTOM, {BEGIN, 0, 0});

	WallPostGame() {
		ground.nodes[0].flags |= NNF_COVER;
		ground.nodes[0].tactics = &wall;
		ground.nodes[0].tacticCount = 1;
		ground.nodes[0].pos.y = nd_nodeupperdist.Float();
		CTAIEnemy& record = squad.m_Enemies[hunter.m_nEnemyRecord];
		record.m_Entity = TEntityRef(Add(ET_ACTOR, enemy.origin));
		record.m_nState = AES_TRUE;
		squad.m_nSeniorFriend = hunter.m_nMasterSlot;
		hunter.m_dwAnimAvailability |= AIAA_HASWALLSTAY;
		marker.SetName("post1", false);
		marker.angles.heading = 90;
	}
	~WallPostGame() { EndAttack(); }

	// Returns the result of a beginning that was refused.
	u32 Begin(const char* line) {
		EndAttack();
		return Run(line, 0);
	}
	void EndAttack() {
		if (attack) {
			attack->StopChain();
			DeleteBehavior(std::exchange(attack, nullptr));
		}
	}
	bool Step() {
		g_nAIFrame++;
		g_fAITime += g_fAIFrameTime = 0.05f;
		return attack->Evaluate();
	}
	// Whether his debug information contains these words.
	bool Tells(const char* words) { return std::string(attack->GetDebugInfo().text).find(words) != std::string::npos; }
};

TEST_CASE_FIXTURE(WallPostGame, "Nobody hides at a wall without the animations, or far above its ground") {
	hunter.m_dwAnimAvailability = 0;
	CHECK(Begin("wallsafer") == ebrResultError);
	hunter.m_dwAnimAvailability = AIAA_HASWALLSTAY;
	hunter.origin.y = 300;
	CHECK(Begin("wallsafer") == ebrResultError);
	CHECK(wall.owner == g_fAITime + 5);
	hunter.origin.y = 0;
	CHECK(Begin("wallsafer") == ebrNodeNotSafe); // it is too soon to return
	CHECK(Begin("wallsafer noexit") == 0);
}

TEST_CASE_FIXTURE(WallPostGame, "At a wall he shows the side that the tactic leaves open, and goes when he has forgotten the enemy") {
	hunter.m_pAttackBrain->m_dwEnabledTypes = 1u << EAT_RIFLE;
	REQUIRE(Begin("wallsafer") == 0);
	CHECK(Tells("state: StayFromWall side: R mode: S"));
	for (i32 i = 0; i < 10; i++) {
		CHECK(Step());
		CHECK(hunter.m_pAttackBrain->m_dwEnabledTypes == 1u << EAT_RIFLE);
	}
	CHECK(hunter.m_LegsYaw.target == 180);
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	CHECK(!Step()); // he stands there as he would afterwards
	CHECK(attack->TakeResult() == ebrEnemyDisappear);
	CHECK(wall.owner == g_fAITime + 3);

	wall.owner = 0;
	REQUIRE(Begin("wallsafer") == 0);
	CHECK(!attack->CanStop(STOP_NOW));
	CHECK(!Step());
}

TEST_CASE_FIXTURE(WallPostGame, "A defender without an enemy waits at his post and looks where its marker looks") {
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	REQUIRE(Begin("holdposition post1 500 2 DEF") == 0);
	CHECK(Tells("distancestay"));
	CHECK(Step());
	CHECK(Tells("stayonducksafer"));
	CHECK(Tells("NoCurEnemy 1"));
	CHECK(Step());
	CHECK(hunter.m_LegsYaw.target == 90);

	hunter.RaiseAlarm(hunter.origin + QVec3{-1000, 0, 0}, eatSteps, &enemy, 1);
	CHECK(Step());
	CHECK(hunter.m_LegsYaw.target == 180);
	hunter.ClearAlarm();
	CHECK(Step()); // there may be more
	CHECK(hunter.m_LegsYaw.target == 180);
	g_fAITime += 4;
	CHECK(Step());
	CHECK(hunter.m_LegsYaw.target == 90);
	marker.m_dwState |= ESB_DELETED;
	CHECK(Step());
}

TEST_CASE_FIXTURE(WallPostGame, "A sentry who must stay turns to shots, and after a while back to his marker's side") {
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	REQUIRE(Begin("waitonposition standed post1 stay") == 0);
	hunter.RaiseAlarm(hunter.origin + QVec3{0, 0, 1000}, eatShots, &enemy, 1);
	CHECK(Step());
	CHECK(hunter.m_LegsYaw.target == 270);
	CHECK(hunter.m_BodyYaw.target == 270);
	CHECK(Tells("ewsOnPosition"));
	hunter.ClearAlarm();
	g_fAITime += 19;
	CHECK(Step());
	CHECK(hunter.m_LegsYaw.target == 270);
	g_fAITime += 2;
	CHECK(Step());
	CHECK(hunter.m_LegsYaw.target == 90);
}

TEST_CASE_FIXTURE(WallPostGame, "Behind low cover he waits seven seconds for an enemy who is gone") {
	wall.flags = NTF_LOW_SAFER;
	hunter.m_dwActorSettings |= AIAP_ALLOWDUCK;
	REQUIRE(Begin("lowsafer") == 0);
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_DOUBTFUL;
	hunter.m_EnemyMemory.fTimeSeen = g_fAITime - 6.8f;
	CHECK(Step());
	hunter.m_EnemyMemory.fTimeSeen = g_fAITime - 7.1f;
	CHECK(!Step());
	CHECK(attack->TakeResult() == ebrEnemyDisappear);
	CHECK(wall.owner == g_fAITime + 5);
}
