// Cover, reloads and pistols.
#include "game/weapons/ai_projectile_info.h"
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
	DeleteBehavior(attack);

	// Without an enemy he keeps to it when he has to plan his way again, and then looks over it.
	hunter.m_EnemyMemory = {};
	Place(hunter, ground.nodes[0].pos);
	tactic.dir = {0, 0, 1};
	CHECK(Run("movetosaferexact 1 (1500 0 0) 0 30000 movetowaiting", 1) == 0);
	static_cast<CTAIBaseBehavior*>(attack)->m_dwState |= AIBS_PATHNOTACTUAL;
	CHECK(GoOn(15) == ebrGoalReached);
	CHECK(hunter.m_LegsYaw.target == 270);
}

TEST_CASE_FIXTURE(BehaviorGame, "Without guns nobody reloads or draws one") {
	for (const char* line : {"reloading", "pistoluse", "pistoluse loseweapon"}) {
		Start(line);
		CHECK(!isRunning);
		CHECK(actor.m_pRootBehavior->TakeResult() == ebrResultError);
	}
}

TEST_CASE_FIXTURE(HuntGame, "He lies down before a grenade, and gets up when it is gone") {
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	CHECK(Run("fleefromprojectile", 1) == ebrResultError);
	DeleteBehavior(attack);

	CEntity* grenade = Add(ET_PHYSICGRENADE, hunter.origin + QVec3{200, 0, 0});
	CAIProjectileInfo* info = grenade->GetProjectileInfo();
	info->m_nKind = 6;
	info->m_fRadius = 300;
	hunter.NoticeProjectile(info);
	hunter.m_dwActorControl |= AICS_SELFSTOPPED;
	hunter.m_dwFrameCache = 0;
	hunter.m_dwAnimAvailability |= AIAA_HASFALLINGGRENADE;
	hunter.m_LegsYaw.current = 180; // with his back to it
	CHECK(Run("fleefromprojectile", 8) == 0);
	CHECK(!attack->CanStop(STOP_NOW));
	attack->SignalStopActionEvent(0, *NewEvent(ET_StopAction));
	CHECK((hunter.m_dwMonsterFlags & MNF_LYING) != 0);
	CHECK(hunter.m_LegsYaw.target == 180);

	grenade->m_dwState |= ESB_DELETED;
	hunter.m_dwFrameCache = 0;
	CHECK(attack->Evaluate()); // begins to get up
	CHECK((hunter.m_dwMonsterFlags & MNF_LYING) == 0);
	attack->SignalStopActionEvent(0, *NewEvent(ET_StopAction));
	CHECK(!attack->Evaluate());
}

TEST_CASE_FIXTURE(HuntGame, "Without low cover he doesn't duck") {
	hunter.m_pAttackBrain->m_dwEnabledTypes = 1u << EAT_RIFLE;
	CHECK(Run("lowsafer", 1) == 0); // he can't duck at all
	attack->Stop();
	DeleteBehavior(attack);
	hunter.m_dwActorSettings |= AIAP_ALLOWDUCK;
	CHECK(Run("lowsafer", 1) == ebrResultError);
	attack->Stop();
	CHECK(hunter.m_pAttackBrain->m_dwEnabledTypes == 1u << EAT_RIFLE);
}

TEST_CASE_FIXTURE(HuntGame, "Behind low cover he turns only to the shots of his enemy") {
	TNavTactic tactic{{1, 0, 0}, 1000, NTF_LOW_SAFER, 0};
	ground.nodes[0].flags |= NNF_COVER;
	ground.nodes[0].tactics = &tactic;
	ground.nodes[0].tacticCount = 1;
	CEntity& rebel = *Add(ET_ACTOR, enemy.origin);
	CTAIEnemy& record = squad.m_Enemies[hunter.m_nEnemyRecord];
	record.m_Entity = TEntityRef(&rebel);
	record.m_nState = AES_TRUE;
	squad.m_nSeniorFriend = hunter.m_nMasterSlot;
	hunter.m_dwActorSettings |= AIAP_ALLOWDUCK;
	CHECK(Run("lowsafer", 0) == 0);
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_DOUBTFUL;
	hunter.m_EnemyMemory.fTimeSeen = g_fAITime;
	CEntity& friendly = *Add(ET_CUSTOM, {BEGIN, 0, 5000});
	const f32 yaw = hunter.m_LegsYaw.target;
	for (CEntity* source : {&friendly, &enemy}) {
		hunter.RaiseAlarm(friendly.origin, eatShots, source, 1);
		g_nAIFrame++;
		g_fAITime += 0.1f;
		CHECK(attack->Evaluate());
		CHECK((hunter.m_LegsYaw.target != yaw) == (source == &enemy));
	}
}
