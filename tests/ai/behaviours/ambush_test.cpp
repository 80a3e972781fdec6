// Behaviours that approach the enemy from the side, or wait for him.
#include <cstring>

#include "engine/math/angles.h"
#include "tests/ai/behaviours/hunt_game.h"

struct AmbushGame : HuntGame {
	TNavTactic tactics[2] = {{{1, 0, 0}, 500, NTF_CAMPER, 0}, {{-1, 0, 0}, 500, NTF_CAMPER, 0}};

	~AmbushGame() {
		if (attack) {
			attack->Stop();
		}
	}
	// Begins at his first node, after ending what he did before.
	u32 Begin(const char* line, i32 seconds) {
		if (CBehavior* before = std::exchange(attack, nullptr)) {
			before->Stop();
			DeleteBehavior(before);
		}
		Place(hunter, {BEGIN, 0, 0});
		g_nAIFrame++;
		return Run(line, seconds);
	}
	void GiveTactic(i32 node, i32 tactic) {
		ground.nodes[node].flags = NNF_CAMPER;
		ground.nodes[node].tactics = &tactics[tactic];
		ground.nodes[node].tacticCount = 1;
	}
	bool IsIn(const char* state) { return std::strstr(attack->GetDebugInfo().text, state); }
};

TEST_CASE_FIXTURE(AmbushGame, "He goes to the wanted side of the enemy, and changes his mind when that turns") {
	hunter.m_EnemyMemory.vFacing.heading = 180; // towards him
	CHECK(Begin("bypass 5000 head", 30) == ebrGoalReached);
	CHECK(ground.FindNode(hunter.origin) == &ground.nodes[5]);
	CHECK(Begin("bypass 5000 back", 1) == ebrResultError); // there are no nodes
	CHECK(Begin("bypass 200 nowhere 400", 1) == 0);
	CHECK(IsIn("Head: 180.00"));

	CHECK(Begin("bypass 5000 head", 1) == 0);
	hunter.m_EnemyMemory.vFacing.heading = 170; // his side has moved by less than 1500
	const CTAIBaseBehavior& walk = *static_cast<CTAIBaseBehavior*>(attack);
	const f32 planned = walk.m_flPathSearchTime;
	g_fAITime += 3; // from then on he looks whether his target has moved
	CHECK(attack->Evaluate());
	CHECK(walk.m_flPathSearchTime == planned);
	hunter.m_EnemyMemory.vFacing.heading = 0;
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrResultError);
}

TEST_CASE_FIXTURE(AmbushGame, "Hand to hand he runs as far as the nodes lead, also when the enemy stands away from them") {
	enemy.origin.z += 2000;
	TellOfEnemy();
	CHECK(Begin("contactattack", 30) == ebrGoalReached);
	CHECK(ground.FindNode(hunter.origin) == &ground.nodes[7]);
}

TEST_CASE_FIXTURE(AmbushGame, "He camps where he looks to the enemy's way, and fights when he comes") {
	GiveTactic(2, 1); // looks away
	CHECK(Begin("camp 20000 1000 2000", 1) == ebrResultError);
	GiveTactic(3, 0);
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_LOST;
	CHECK(Begin("camp 20000 1000 2000 100 1 0.5", 3) == 0);
	CHECK(IsIn("wait"));
	CHECK(attack->m_pMoveGoal == &ground.nodes[3]);
	CHECK(attack->TakeResult() == ebrReady);
	const auto frame = [&](f32 seconds) {
		g_nAIFrame++;
		g_fAITime += seconds;
		CHECK(attack->Evaluate());
		return attack->TakeResult();
	};
	Place(hunter, ground.nodes[3].pos);
	CHECK(frame(0.1f) == 0);
	CHECK(hunter.m_LegsYaw.target == doctest::Approx(0));
	for (i32 fight = 0; fight < 2; fight++) {
		hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
		CHECK(frame(0.1f) == ebrEnemyDetected);
		CHECK(frame(0.9f) == 0);
		CHECK(frame(0.2f) == ebrTimeLeave);
		hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_LOST;
		CHECK(frame(0.1f) == ebrEnemyDisappear);
	}
}

TEST_CASE_FIXTURE(AmbushGame, "He blows himself up at an enemy whom he sees") {
	CHECK(Begin("kamikadzing", 30) == ebrGoalReached);
	CHECK((hunter.m_dwActorControl & AICS_KAMIKADZE));
	hunter.m_dwActorControl = 0;
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_REMEMBERED;
	CHECK(Begin("kamikadzing", 30) == ebrGoalReached);
	CHECK(!(hunter.m_dwActorControl & AICS_KAMIKADZE));
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_LOST;
	CHECK(Begin("kamikadzing", 1) == ebrEnemyDisappear);
}

TEST_CASE_FIXTURE(AmbushGame, "With a flamethrower he runs to the enemy, and afterwards attacks as before") {
	CAttackBrain& brain = *hunter.m_pAttackBrain;
	brain.m_dwEnabledTypes = 1u << EAT_RIFLE;
	CHECK(Begin("flamethrowermain", 1) == ebrResultError);
	attack->Stop();
	CHECK(brain.m_dwEnabledTypes == 1u << EAT_RIFLE);

	hunter.m_dwWeaponMask |= 1u << EWI_PHENIX;
	CHECK(Begin("flamethrowermain", 1) == 0);
	CHECK(IsIn("eftsRun"));
	REQUIRE(attack->m_pSubBehavior);
	CHECK(attack->m_pSubBehavior->GetType() == behavior_contactattack);
	CHECK(brain.m_dwEnabledTypes == (1u << EAT_RIFLE | 1u << EAT_FLAMETHROWER));
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	CHECK(attack->Evaluate());
	CHECK(!attack->m_pSubBehavior);
	CHECK((hunter.m_dwActorControl & AICS_MOVE) == 0);
	attack->Stop();
	CHECK(brain.m_dwEnabledTypes == 1u << EAT_RIFLE);
}
