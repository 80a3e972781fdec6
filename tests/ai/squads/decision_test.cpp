// How squads come together, choose their templates and follow them.
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_types.h"
#include "game/core/ai_timer.h"
#include "tests/ai/squads/squad_game.h"

static const std::string ONE_PLAN = R"(
description one plan
condition always
	weight 50
template plan
	command wait checkalarm
	command look checkalarm
	test over signal one 1048576
	role one mandatory
		behavior wait
			variant first wait time 100
		behavior look
			variant first look time 100
	step first time 2
		plays one look
		do goto second if over
		do goto first
	step second time 100
		plays one wait
		do goto second
group all
	choice plan always
type soldier all
)";

TEST_CASE("Each soldier gets a squad, which is active while he is awake") {
	SquadGame game({{0}, {2000}, {4000}});
	for (size_t i = 0; i < 3; i++) {
		REQUIRE(game.actors[i]->m_pMaster);
		CHECK(game.SquadOf(i).m_nId == game.SquadOf(0).m_nId + i32(i)); // in the order of the entities
		CHECK(game.SquadOf(i).m_Friends.GetCount() == 1);
		CHECK(game.SquadOf(i).m_nActiveIndex == -1);
	}
	for (size_t i = 0; i < 3; i++) {
		game.actors[i]->AIC_WakeUp();
		CHECK(game.SquadOf(i).m_nActiveIndex == i32(i));
	}
	game.RunFrames(5);
	// Each knows the nearest other one.
	CHECK(game.SquadOf(0).m_fNearestMasterDist == doctest::Approx(2000).epsilon(0.01));

	CActor& sleeper = *game.actors[1];
	sleeper.m_dwActorState |= AISS_SLEEPCANDIDATE;
	sleeper.m_fSleepCandidateTime = 0.001f;
	game.RunFrames(20);
	CHECK(sleeper.m_nAIIndex == -1);
	CHECK(game.SquadOf(1).m_nActiveIndex == -1);
	CHECK(game.SquadOf(0).m_nActiveIndex != -1);
}

TEST_CASE("Nearby soldiers form a squad, and squads merge, up to their largest size") {
	SquadGame game({{0}, {9000}, {1000}, {2000}, {3000, "rebel"}, {4000}});
	TAIMonsterType& type = g_pAIManager->m_Brain.m_MonsterTypes[game.actors[0]->m_nMonsterType];
	type.squadSize = 3;
	for (CActor* actor : game.actors) {
		actor->m_pMaster->ForgetActor(actor);
	}
	game.actors[3]->m_dwActorSettings |= AIAP_MANUALWAKEUP;
	g_pAIManager->InitializeLevel();
	CTAIMaster& first = game.SquadOf(0);
	CHECK(first.m_Friends.GetCount() == 3);
	CHECK(game.SquadOf(4).m_Friends.GetCount() == 1);

	// Two squads of the same kind merge, and the empty one is deleted in the next frame.
	CTAIMaster& large = game.Unite(2);
	CTAIMaster& small = game.SquadOf(5);
	CHECK(small.m_Friends.GetCount() < 3);
	const i32 id = small.m_nId;
	const i32 sum = large.m_Friends.GetCount() + small.m_Friends.GetCount();
	type.squadSize = 6;
	CHECK(large.CanMergeWith(small, 100));
	CHECK(!large.CanMergeWith(small, 25001));
	CHECK(large.Merge(small));
	CHECK(large.m_Friends.GetCount() == sum);
	CHECK(game.actors[5]->m_pMaster == &large);
	game.RunFrames(1);
	CHECK(!g_MasterPool.FindMasterById(id));
	type.squadSize = 1;
}

TEST_CASE("The senior friend is the one with the highest priority") {
	SquadGame game({{0}, {1000}, {2000}});
	game.actors[1]->m_nBossPriority = game.actors[2]->m_nBossPriority = 5;
	CTAIMaster& squad = game.Unite(3);
	CHECK(squad.m_nSeniorFriend == 1);
	squad.ForgetActor(game.actors[1]);
	CHECK(squad.m_nSeniorFriend == 2);
	CHECK(!game.actors[1]->m_pMaster);
	// A soldier who is to become another type leaves his squad.
	const i32 other = g_pAIManager->m_Brain.FindMonsterType("bot_dm");
	squad.RequestFriendType(0, other);
	squad.Update();
	CHECK(squad.m_Friends.GetCount() == 1);
	CHECK(game.SquadOf(0).GetMonsterType() == other);
	CHECK(game.SquadOf(0).GetParentMaster() == &squad);
	squad.RequestFriendType(2, other);
	squad.Update();
	CHECK(squad.GetMonsterType() == other);
	CHECK(game.actors[2]->m_pMaster == &squad);
}

TEST_CASE("A squad follows the steps of its template, also after an order that a script gave in between") {
	SquadGame game({{0}}, ONE_PLAN);
	CActor& actor = *game.actors[0];
	actor.AIC_WakeUp();
	game.RunFrames(2);
	CTAIMaster& squad = game.SquadOf(0);
	REQUIRE(squad.m_pTemplate);
	CHECK(squad.m_nStep == 0);
	const f32 end = squad.m_fStepEndTime;
	CHECK(end <= g_fAITime + 2);
	while (g_fAITime <= end) {
		CHECK(squad.m_nStep == 0);
		game.RunFrames(1);
	}
	game.RunFrames(1);
	CHECK(squad.m_nStep == 1);
	CHECK(squad.m_Friends[0].m_nBehavior == 0);
	// An order of a script that returns him to his type at once doesn't last.
	squad.RequestFriendType(0, g_pAIManager->m_Brain.GetScriptedType());
	REQUIRE(actor.AIT_SetBehavior(behavior_idle, "idle"));
	squad.RequestFriendType(0, actor.m_nMonsterType);
	game.RunFrames(1);
	REQUIRE(actor.m_pRootBehavior);
	CHECK(actor.m_pRootBehavior->GetType() == behavior_checkalarm);
}
