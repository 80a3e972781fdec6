// What a squad knows and hears about its enemies.
#include "engine/math/angles.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event_names.h"
#include "tests/ai/squads/squad_game.h"

TEST_CASE("A squad knows eight enemies at most, and they don't frighten the brave") {
	std::vector<SquadGame::Soldier> soldiers = {{0}};
	for (i32 i = 1; i <= 10; i++) {
		soldiers.push_back({f32(i) * 2000, "rebel"});
	}
	SquadGame game(soldiers);
	CTAIMaster& squad = game.SquadOf(0);
	for (size_t i = 1; i <= 9; i++) {
		CHECK(squad.AddEnemy(0, game.actors[i], 50) == (i < 9 ? i32(i) - 1 : -1));
	}
	CHECK(squad.m_Enemies.GetCount() == 8);
	CHECK(squad.m_fMorale == 100);

	// A dying creature is no longer an enemy, and its place is free.
	squad.m_nForcedTarget = game.actors[3]->m_nUID;
	game.actors[3]->m_dwState |= ESB_DYING;
	CHECK(squad.AddEnemy(0, game.actors[3], 50) == -1);
	CHECK(squad.m_Enemies.GetCount() == 7);
	CHECK(squad.m_nForcedTarget == EntityUid::None);
	CHECK(squad.AddEnemy(0, game.actors[9], 50) == 2);

	// So is that of one who has been deleted, for example by a script after a scene.
	CHECK(squad.AddEnemy(0, game.actors[10], 50) == -1);
	game.actors[5]->Send(NewEvent(ET_Delete));
	CHECK(squad.AddEnemy(0, game.actors[10], 50) == 4);
}

TEST_CASE("News of an enemy counts only when nothing better is known") {
	SquadGame game({{0}, {5000, "rebel"}});
	CTAIMaster& squad = game.SquadOf(0);
	g_fAITime = 10;
	const i32 slot = squad.AddEnemyIndirect(0, game.actors[1], 99);
	CTAIEnemy& enemy = squad.m_Enemies[slot];
	CHECK(enemy.m_nState == AES_ACTUAL);
	CHECK(enemy.m_bIndirect);
	squad.UpdateEnemy(0, slot, 99); // a friend sees him now
	CHECK(enemy.m_nState == AES_TRUE);
	CHECK(squad.AddEnemyIndirect(0, game.actors[1], 99) == -1);
	CHECK(!enemy.m_bIndirect);

	const auto setState = [&](i32 from, i32 to, f32 time) {
		enemy.m_nState = from;
		squad.SetEnemyState(0, slot, to, time);
		return enemy.m_nState == to;
	};
	CHECK(!setState(AES_TRUE, AES_DOUBT, 10)); // it is seen in this very frame
	g_nAIFrame++;
	CHECK(setState(AES_TRUE, AES_DOUBT, 10));
	CHECK(!setState(AES_ACTUAL, AES_DOUBT, 9.9f));
	CHECK(setState(AES_ACTUAL, AES_DOUBT, 10));
	CHECK(!setState(AES_DOUBT, AES_ACTUAL, 10));
	CHECK(setState(AES_DOUBT, AES_NOT_ACTUAL, 10));
	CHECK(!setState(AES_NOT_ACTUAL, AES_DOUBT, 10));
	CHECK(setState(AES_NOT_ACTUAL, AES_NOT_VALID, 10));
	CHECK(!setState(AES_NOT_VALID, AES_TRUE, 10));
}

TEST_CASE("An enemy's health is estimated again only when it changes") {
	SquadGame game({{0}, {5000, "rebel"}});
	CTAIMaster& squad = game.SquadOf(0);
	CActor& enemy = *game.actors[1];
	for (f32 morale : {100.0f, -100.0f}) {
		squad.m_fMorale = morale;
		for (i32 health = 50; health < 55; health++) {
			enemy.m_fHealth = f32(health) + 0.5f;
			const i32 slot = squad.AddEnemy(0, &enemy, 50);
			const i32 estimate = squad.m_Enemies[slot].m_nHealthEstimate;
			CHECK(estimate >= health + (morale > 0 ? -45 : 5));
			CHECK(estimate <= health + (morale > 0 ? -6 : 44));
			for (i32 i = 0; i < 5; i++) {
				squad.UpdateEnemy(0, slot, 50);
				CHECK(squad.m_Enemies[slot].m_nHealthEstimate == estimate);
			}
		}
	}
}

TEST_CASE("An enemy's weapon is remembered until he shows one of a higher type, or for a minute") {
	SquadGame game({{0}, {5000, "rebel"}});
	CTAIMaster& squad = game.SquadOf(0);
	CActor& enemy = *game.actors[1];
	enemy.Send(NewEventFromLine("addweapon mp40"));
	enemy.m_nCurrentWeapon = EWI_MP40;
	g_fAITime = 10;
	CTAIEnemy& record = squad.m_Enemies[squad.AddEnemy(0, &enemy, 50)];
	REQUIRE(record.m_nWeaponType == EWT_MGUN);
	const auto showGunAfter = [&](i32 before, f32 seconds) {
		record.m_nWeaponType = before;
		record.m_fWeaponTime = g_fAITime + 60;
		g_fAITime += seconds;
		squad.UpdateEnemy(0, 0, 50);
		return record.m_nWeaponType;
	};
	CHECK(showGunAfter(EWT_RIFLE, 1) == EWT_MGUN);
	CHECK(showGunAfter(EWT_NONE, 1) == EWT_MGUN);
	CHECK(showGunAfter(EWT_ROCKETLAUNCHER, 1) == EWT_ROCKETLAUNCHER);
	CHECK(showGunAfter(EWT_ROCKETLAUNCHER, 61) == EWT_MGUN);
}

TEST_CASE("A squad keeps the four alarms that last longest, one for each source") {
	SquadGame game({{0}, {5000, "rebel"}});
	CTAIMaster& squad = game.SquadOf(0);
	f32 least = 0, most = 0;
	i32 shortType = eatNone, longType = eatNone;
	for (i32 type = eatSteps; type < eatAlarmCount; type++) {
		f32 duration;
		REQUIRE(GetAlarmTypeInfo(type, &duration, nullptr));
		if (least == 0 || duration < least) {
			least = duration;
			shortType = type;
		}
		if (duration > most) {
			most = duration;
			longType = type;
		}
	}
	REQUIRE(most > 1.3f * least);
	g_fAITime = 1;
	for (i32 source = 1; source <= 4; source++) {
		CHECK(squad.AddAlarm({f32(source), 0, 0}, shortType, 100, EntityUid(source), 0));
	}
	i32 earliest = 0;
	for (i32 slot : squad.m_Alarms) {
		earliest = squad.m_Alarms[slot].m_fEndTime < squad.m_Alarms[earliest].m_fEndTime ? slot : earliest;
	}
	CHECK(squad.AddAlarm({5, 0, 0}, longType, 200, EntityUid(5), 0));
	CHECK(squad.m_Alarms.GetCount() == 4);
	CHECK(squad.m_Alarms[earliest].m_nSource == EntityUid(5));
	QVec3 position;
	i32 type;
	f32 value;
	CHECK(squad.GetTopAlarm(&position, &type, &value) == squad.m_Alarms[earliest].m_fEndTime);
	CHECK(value == 200);
	// Also when it lasts shorter then.
	CHECK(squad.AddAlarm({6, 0, 0}, shortType, 300, EntityUid(5), 0));
	CHECK(squad.m_Alarms[earliest].m_vPos.x == 6);
	CHECK(squad.m_Alarms[earliest].m_fEndTime <= 1 + 1.1f * least);
	// A wound isn't forgotten for the noise of the shot.
	CHECK(squad.AddAlarm({7, 0, 0}, eatDamage, 0, EntityUid(5), 0));
	CHECK(squad.AddAlarm({8, 0, 0}, eatShots, 300, EntityUid(5), 0));
	CHECK(squad.m_Alarms[earliest].m_nType == eatDamage);
	CHECK(squad.m_Alarms[earliest].m_vPos.x == 8);
	CHECK(!squad.AddAlarm({}, eatAlarmCount, 1, EntityUid(7), 0));
	CHECK(!squad.AddAlarm({}, shortType, 1, EntityUid(7), 1));

	squad.AddEnemy(0, game.actors[1], 50);
	CHECK(squad.m_Alarms.GetCount() == 0);
	CHECK(squad.GetTopAlarm(&position, &type, &value) == -1);
}

TEST_CASE("A squad measures its friends against its enemies, and forgets those without news") {
	SquadGame game({{0}, {10000}, {1000, "rebel"}, {12000, "rebel"}, {-3000, "rebel"}});
	CTAIMaster& squad = game.Unite(2);
	CHECK(squad.m_Friends.GetCount() == 2);
	for (size_t i = 2; i < 5; i++) {
		CHECK(squad.AddEnemy(0, game.actors[i], 60) == i32(i) - 2);
	}
	// The first runs away from the first friend, and so towards the second; he looks back at the first.
	squad.m_Enemies[0].m_vVelocity = {1000, 0, 0};
	squad.m_Enemies[0].m_ViewAngles = VectorToAngles({-1, 0, 0});
	squad.Update();
	CHECK(ReadParam(squad, param_AvgDistToEnemyLeader, 4) == doctest::Approx(8000));
	const auto readFor = [&](i32 slot, u32 argument) {
		squad.m_nCurrentFriend = slot;
		const f32 value = ReadParam(squad, param_RoleDistToEnemyLeader, argument);
		squad.m_nCurrentFriend = -1;
		return value;
	};
	CHECK(readFor(0, 4) == doctest::Approx(12000));
	CHECK(readFor(1, 4) == doctest::Approx(13000));
	CHECK(readFor(0, 5) == doctest::Approx(1000));
	CHECK(readFor(1, 5) == doctest::Approx(2000));
	CHECK(squad.m_PairDir[0][0] == 100);
	CHECK(squad.m_PairDir[1][0] == 0);
	CHECK(squad.m_PairOrientation[0][0] == 100);
	CHECK(squad.m_PairOrientation[1][0] == 0);
	CHECK(squad.m_Friends[0].m_nMinDistEnemy == 0);
	CHECK(squad.m_Friends[0].m_nMaxDistEnemy == 1);
	CHECK(squad.m_Enemies[0].m_nAvgFVis == 30); // only the first sees him
	CHECK(game.actors[0]->m_nEnemyRecord != -1);

	squad.m_Enemies[1].m_fLastSeen = g_fAITime - squad.m_fMemoryTime - 1;
	squad.InvalidateEnemy(game.actors[4]->m_nUID);
	squad.Update();
	CHECK(squad.m_Enemies.GetCount() == 1);
	squad.InvalidateEnemy(EntityUid::None);
	squad.Update();
	CHECK(squad.m_Enemies.GetCount() == 0);
	CHECK(game.actors[0]->m_nEnemyRecord == -1);
}

TEST_CASE("A cover must help against all enemies that the squad knows, and be free") {
	SquadGame game({{0}, {5000, "rebel"}, {-5000, "rebel"}});
	CTAIMaster& squad = game.SquadOf(0);
	TNavTactic tactics[2];
	tactics[0].dir = {0.8f, 0, 0.6f};
	tactics[1].dir = {1, 0, 0};
	for (TNavTactic& tactic : tactics) {
		tactic.flags = NTF_DUCK_SAFER | NTF_ANGLE_60;
	}
	TNavNode node;
	node.id = 0;
	node.tactics = tactics;
	node.tacticCount = 2;
	g_fAITime = 10;
	i32 score;
	CHECK(squad.FindNodeTactic(node, &score, NTF_SAFERS) == -1);
	squad.AddEnemy(0, game.actors[1], 50);
	squad.m_Enemies[0].m_vPos = {5000, 0, 0};
	CHECK(squad.FindNodeTactic(node, &score, NTF_SAFERS) == 1);
	CHECK(score >= 98);
	CHECK(squad.FindNodeTactic(node, &score, NTF_WALL_SAFER) == -1);
	CHECK(squad.FindNodeTactic(node, &score, NTF_SAFERS) == 1);
	tactics[1].owner = 11; // somebody takes it in the same frame
	CHECK(squad.FindNodeTactic(node, &score, NTF_SAFERS) == 0);
	CHECK(score < 50);
	squad.AddEnemy(0, game.actors[2], 50);
	CHECK(squad.FindNodeTactic(node, &score, NTF_SAFERS) == -1);
	CHECK(score == 0);
}

TEST_CASE("An enemy who falls asleep is out of sight") {
	SquadGame test({{0}, {5000, "rebel"}});
	CActor &soldier = *test.actors[0], &enemy = *test.actors[1];
	soldier.AIC_WakeUp();
	enemy.AIC_WakeUp();
	CHECK(soldier.AIT_EvalVisibility(&enemy) > 50);
	enemy.AIC_Sleep();
	soldier.ResetSeenEntities();
	CHECK(soldier.AIT_EvalVisibility(&enemy) == 0);
}
