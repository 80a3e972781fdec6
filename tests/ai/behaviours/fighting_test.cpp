// Behaviours that fight from a place, hand to hand, and on the way.
#include "engine/math/angles.h"
#include "game/ai/behaviours/attack/stay_attack.h"
#include "game/creatures/monster.h"
#include "tests/ai/behaviours/behavior_game.h"
#include "tests/ai/behaviours/cover_game.h"
#include "tests/ai/behaviours/hunt_game.h"

TEST_CASE_FIXTURE(HuntGame, "A fight from one place ends when its time is over, and not before") {
	CHECK(Run("distancestayattack 5 0 5000 3", 2) == 0);
	DeleteBehavior(attack);
	CHECK(Run("distancestayattack 5 0 5000 3", 4) == ebrTimeLeave);
	DeleteBehavior(attack);
	CHECK(Run("twogunstayattack", 1) == ebrReady); // he has only one
}

TEST_CASE_FIXTURE(HuntGame, "A fighter who is hit goes to another place") {
	CHECK(Run("distancestayattack 1 0 3000", 1) == 0);
	hunter.m_nAlarmType = eatDamage;
	hunter.m_dwActorState |= AISS_ALARM;
	attack->Evaluate();
	CHECK(static_cast<CTAIBaseBehavior*>(attack)->m_pPath);
}

TEST_CASE_FIXTURE(HuntGame,
                  "When he or a friend is shot he stops on his way and looks for the shooter, unless he must go on or has no gun") {
	static constexpr struct {
		const char* line;
		i32 alarm, weapon;
		bool stops;
	} CASES[] = {{"attacktoposition walk movetoposition 7", eatDamage, EWI_MP40, true},
	             {"attacktoposition walk movetoposition 7", eatOtherDamage, EWI_MP40, true},
	             {"attacktoposition walk movetoposition 7", eatShots, EWI_MP40, false},
	             {"attacktoposition walk movetoposition 7", eatDamage, EWI_NONE, false},
	             {"attacktoposition walk movetoposition 7 1000000", eatDamage, EWI_MP40, false}};
	hunter.m_EnemyMemory = {};
	for (const auto& [line, alarm, weapon, stops] : CASES) {
		hunter.ClearAlarm();
		hunter.m_dwWeaponMask = 1u << weapon;
		Place(hunter, {BEGIN, 0, 0});
		CHECK(Run(line, 1) == 0);
		hunter.RaiseAlarm(hunter.origin - QVec3{3000, 0, 0}, alarm, nullptr, 0);
		GoOn(1);
		CHECK((attack->m_pSubBehavior != nullptr) == stops);
		if (stops) { // he doesn't find him, and goes on, though he is hit again and again
			for (i32 second = 0; second < 3; second++) {
				hunter.RaiseAlarm(hunter.origin - QVec3{3000, 0, 0}, alarm, nullptr, 0);
				GoOn(1);
			}
			CHECK_FALSE(attack->m_pSubBehavior);
		}
		attack->StopChain();
		DeleteBehavior(std::exchange(attack, nullptr));
	}
}

TEST_CASE_FIXTURE(HuntGame, "On his way to an enemy he takes the first place that he finds, instead of searching again") {
	struct Approach : CTAIBStayAttack {
		static void Begin(CBehavior& fight) { static_cast<CTAIBStayAttack&>(fight).*(&Approach::m_nState) = APPROACH; }
	};
	CHECK(Run("distancestayattack 1 0 3000", 0) == 0);
	Approach::Begin(*attack);
	Place(hunter, {BEGIN + 3 * STEP, 0, 0});
	hunter.m_nAlarmType = eatDamage; // there he can't stay
	hunter.m_dwActorState |= AISS_ALARM;
	g_nAIFrame++;
	const u32 searches = ground.searchStamp;
	CHECK(attack->Evaluate());
	CHECK(static_cast<CTAIBaseBehavior*>(attack)->m_pPath);
	CHECK(ground.searchStamp == searches + 1);
}

TEST_CASE_FIXTURE(HuntGame, "On the way to a node he follows the path, and then goes straight to it") {
	Run("attacktoposition run movetoposition 5", 10);
	CHECK(Walked() > 4.5f * STEP);
	CHECK(Walked() < 5.5f * STEP);
	CHECK((hunter.m_dwActorSettings & AIAP_NOESCAPEPRJ) != 0); // nothing stops his last steps
	attack->Stop();
	CHECK((hunter.m_dwActorSettings & AIAP_NOESCAPEPRJ) == 0);
	DeleteBehavior(attack);
	CHECK(Run("attacktoposition run movetoposition 5000", 1) == ebrResultError);
}

TEST_CASE_FIXTURE(BehaviorGame, "A target that doesn't exist is reported") {
	Start("attacktoposition crawl movetomarker nowhere");
	CHECK(Printed("Error bad movetopoint parameter crawl; actor guard"));
	CHECK(Printed("Cant find mark entity by name nowhere"));
}

TEST_CASE_FIXTURE(HuntGame, "After a fight hand to hand he has his gait and his attacks again") {
	CAttackBrain& brain = *hunter.m_pAttackBrain;
	hunter.m_nMoveType = hunter.m_nWishedMoveType = EMT_MOVE_RUN;
	brain.m_dwEnabledTypes = 1u << EAT_RIFLE;
	CHECK(Run("contactmain", 1) == 0);
	CHECK((brain.m_dwEnabledTypes & 1u << EAT_MELEE) != 0);
	CHECK(!attack->CanStop(STOP_NOW));
	CHECK(attack->m_pSubBehavior);
	hunter.m_pRootBehavior = attack;
	hunter.Send(NewEventFromLine("enableattacktype pistol")); // what a script allows meanwhile lasts
	hunter.m_pRootBehavior = nullptr;
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	CHECK(!attack->Evaluate()); // he had no weapon before
	CHECK(attack->TakeResult() == ebrEnemyDisappear);
	attack->StopChain();
	CHECK(brain.m_dwEnabledTypes == (1u << EAT_RIFLE | 1u << EAT_PISTOL));
	CHECK(hunter.m_nWishedMoveType == EMT_MOVE_RUN);
}

TEST_CASE("Hand to hand he goes on striking at an enemy who moves within his reach") {
	CoverGame game(0);
	game.soldier.SetPosition({CoverGame::AWAY - 1000, 20, 0}, {}, game.soldier.room);
	game.Order("contactmain");
	const auto fightsInPlace = [&] {
		const CBehavior* fight = game.soldier.GetRunningBehavior()->m_pSubBehavior;
		return fight && fight->GetType() == behavior_contactstayattack;
	};
	CHECK(game.PlayUntil(3, fightsInPlace));
	CHECK_FALSE(game.PlayUntil(2, [&] {
		game.soldier.m_EnemyMemory.vVelocity = {0, 0, 3000};
		return !fightsInPlace();
	}));
}

TEST_CASE("On the way to an enemy he stops to fight when he sees him, but not because he was told of him") {
	for (const char* solids : {"", "box 8000 0 -20000  8300 4000 20000\n"}) {
		CoverGame game(0, solids);
		game.SquadOf(0).m_nForcedTarget = game.enemy.m_nUID;
		game.Order("attacktoposition run movetoenemy 0 4000");
		CHECK(game.PlayUntil(4, [&] { return game.soldier.GetRunningBehavior()->m_pSubBehavior; }) == !*solids);
		CHECK(game.soldier.origin.x > 3500);
	}
}

TEST_CASE("Who is told of an enemy behind a wall goes to him, however long the way is") {
	CoverGame game(0, "box 8000 0 -20000  8300 4000 20000\n");
	for (i32 i = 0; i < g_pGroundNodes->linkCount; i++) {
		g_pGroundNodes->links[i].length = 100000;
	}
	game.SquadOf(0).m_nForcedTarget = game.enemy.m_nUID;
	game.Order("distancestayattack");
	CHECK(game.PlayUntil(20, [&] {
		const CBehavior* approach = game.soldier.GetRunningBehavior()->m_pSubBehavior;
		return approach && approach->GetType() == behavior_attacktoposition;
	}));
}

TEST_CASE("On his way to strike he goes round a friend who stands before the enemy") {
	CoverGame game(0);
	CActor& soldier = game.soldier;
	game.Order("rush 0 5");
	for (const f32 aside : {0.0f, 1000.0f}) {
		soldier.m_dwFrameCache = AFC_OBSTACLE_FORCE;
		soldier.m_vObstacleAvoid = {0, 0, aside};
		CHECK(soldier.GetRunningBehavior()->Evaluate());
		CHECK((std::fabs(WrapDegreesSigned(soldier.m_LegsYaw.target - soldier.AIR_YawToEnemy())) > 10) == (aside > 0));
	}
}

TEST_CASE("Hand to hand he gives up when his enemy isn't where he saw him last") {
	CoverGame game(0, "box 8000 0 -20000  8300 4000 20000\n");
	game.soldier.SetPosition({CoverGame::AWAY - 1000, 20, 0}, {}, game.soldier.room);
	game.Order("contactmain");
	REQUIRE_FALSE(game.PlayUntil(3, [&] { return !game.soldier.GetRunningBehavior(); }));
	game.enemy.SetPosition({0, 20, -3000}, {}, game.enemy.room); // behind the wall
	game.soldier.SetPosition({CoverGame::AWAY + 1000, 20, 0}, {}, game.soldier.room);
	game.soldier.AIC_SetLegsYaw(0, 0); // he looks away, and doesn't see that nobody is there
	game.soldier.m_LegsYaw.current = game.soldier.m_BodyYaw.current = game.soldier.m_BodyYaw.target = 0;
	CHECK(game.PlayUntil(8, [&] { return !game.soldier.GetRunningBehavior(); }));
}

static bool UsesPistol(CActor& soldier) {
	const CBehavior* behavior = soldier.GetRunningBehavior();
	while (behavior && behavior->GetType() != behavior_pistoluse) {
		behavior = behavior->m_pSubBehavior;
	}
	return behavior && soldier.GetCurrentWeaponId() == EWI_LUGER;
}

TEST_CASE("Who had his gun shot out of his hand goes on with his order after the fight, with his pistol") {
	static constexpr i32 LOSES_GUN = 5;
	CoverGame game(0);
	game.soldier.Send(NewEventFromLine("addweapon luger"));
	game.Order("waitonposition standed nowhere stay");
	const auto usesPistol = [&] { return UsesPistol(game.soldier); };
	game.soldier.AIC_ShellShock(LOSES_GUN);
	REQUIRE(game.PlayUntil(8, usesPistol));
	game.enemy.AIC_Sleep();
	game.enemy.SetPosition({-90000, 20, 0}, {}, game.enemy.room);
	game.SquadOf(0).DeleteEnemy(game.soldier.m_nEnemyRecord);
	game.soldier.ResetEnemy();
	CHECK(game.PlayUntil(8, [&] { return !usesPistol(); }));
	CHECK(game.soldier.GetRunningBehavior());
}

TEST_CASE("Who flinches when he is hit turns to the shooter afterwards") {
	static constexpr i32 SIGNIFICANT_PAIN = 4;
	CoverGame game(0);
	game.enemy.SetPosition({0, 20, 15000}, {}, game.enemy.room);
	game.SquadOf(0).DeleteEnemy(game.soldier.m_nEnemyRecord);
	game.soldier.ResetEnemy();
	game.soldier.m_dwActorSettings &= ~AIAP_ENEMYDETECTOR;
	game.Order("waitonposition standed nowhere stay");
	game.soldier.AIC_ShellShock(SIGNIFICANT_PAIN);
	for (const i32 alarm : {eatDamage, eatShots}) { // he hears the shot, too
		game.soldier.RaiseAlarm(game.enemy.origin, alarm, &game.enemy, 0);
	}
	CHECK(game.soldier.m_nAlarmType == eatDamage);
	CHECK(game.PlayUntil(4, [&] { return std::abs(game.soldier.m_LegsYaw.target - game.soldier.AIR_YawToPoint(game.enemy.origin)) < 1; }));
}

TEST_CASE("Who fights with his pistol puts it away for his next order, though his enemy is still there") {
	CoverGame game(0);
	game.soldier.Send(NewEventFromLine("addweapon luger"));
	game.Order("pistoluse");
	REQUIRE(game.PlayUntil(8, [&] { return UsesPistol(game.soldier); }));
	CHECK_FALSE(game.PlayUntil(3, [&] { return !UsesPistol(game.soldier); }));
	game.soldier.AIT_SetBehavior(-1, "looktomark");
	CHECK(game.PlayUntil(5, [&] { return game.soldier.GetRunningBehavior()->GetType() == behavior_looktomark; }));
}

TEST_CASE("On the run he also shoots at an enemy who is beside him") {
	CoverGame game(0);
	game.enemy.SetPosition({0, 20, -8000}, {}, game.enemy.room);
	game.soldier.m_nMoveType = EMT_MOVE_RUSH;
	game.soldier.m_nMoveSector = 4;
	game.soldier.AIC_MoveForward();
	QVec3 shot;
	game.soldier.GetShotDirection(shot);
	CHECK(shot.z < -0.9f);
}

TEST_CASE("On the way to his enemy a fight doesn't lead him far back, but may lead him to the enemy") {
	CoverGame game(NTF_DUCK_SAFER);
	game.Order("attacktoposition rerun movetoenemy ? 5000");
	const CBehavior& attack = *game.soldier.m_pRootBehavior;
	CHECK(attack.MayFightAt(game.soldier.origin + QVec3{0, 0, 2000}));
	CHECK_FALSE(attack.MayFightAt(game.soldier.origin - QVec3{6000, 0, 0}));
	CHECK(attack.MayFightAt(game.enemy.origin));
}
