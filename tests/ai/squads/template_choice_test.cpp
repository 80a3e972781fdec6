// Which template squads choose, and who gets which role.
#include "game/core/ai_timer.h"
#include "tests/ai/squads/squad_game.h"

// Two soldiers; the second plan is worth as much as their morale.
static const std::string TWO_PLANS = R"(
description two plans
condition steady keep 10
	weight 40
condition brave
	weight Morale
template first
	command wait checkalarm
	role left mandatory
		suits RoleHealth
		behavior wait
			variant only wait
	role right mandatory
		suits RoleHealth plus 30
		behavior wait
			variant only wait
	step only block 7 0.5
		plays left wait
		plays right wait
		do jump 0
template second
	command wait checkalarm
	role left mandatory
		behavior wait
			variant only wait
				do jump 0
	role right
		behavior wait
			variant only wait
	step only block 5 0.25
		plays left wait
		plays right wait
		do end
group all
	choice first steady
	choice second brave
type soldier all
)";

static void DecideWith(CTAIMaster& squad, f32 morale) {
	squad.m_fMorale = morale;
	squad.m_fMoraleTime = g_fAITime + 100;
	ForgetParam(squad, param_Morale);
	squad.m_dwMasterFlags |= MSF_DECIDE;
	squad.Update();
}

TEST_CASE("The running template stays while it is nearly as good as the best") {
	SquadGame game({{0}, {1000}}, TWO_PLANS);
	game.actors[0]->m_fHealth = 50;
	game.actors[1]->m_fHealth = 70;
	CTAIMaster& squad = game.Unite(2);
	DecideWith(squad, 0); // no weight above its threshold
	CHECK(squad.m_nTemplate == 0);
	// Each friend in turn takes the most suitable role.
	CHECK(squad.m_Friends[0].m_nRole == 1);
	CHECK(squad.m_Friends[1].m_nRole == 0);
	CHECK(squad.m_nRoleFriend[0] == 1);
	REQUIRE(game.actors[0]->m_pRootBehavior);
	const CBehavior* behavior = game.actors[0]->m_pRootBehavior;
	for (i32 i = 0; i < 50; i++) {
		DecideWith(squad, 50);
		CHECK(squad.m_nTemplate == 0);
	}
	CHECK(game.actors[0]->m_pRootBehavior == behavior); // the same order isn't given again
	for (i32 i = 0; i < 100 && squad.m_nTemplate == 0; i++) {
		DecideWith(squad, 51);
	}
	CHECK(squad.m_nTemplate == 1);

	// This one ends at its next decision and then counts for a quarter: the other one is better by more than any margin.
	const f32 now = g_fAITime;
	DecideWith(squad, 51);
	CHECK(squad.m_Candidates[1].blockedUntil == now + 5);
	CHECK(squad.m_Candidates[1].blockedFactor == 0.25f);
	CHECK((squad.m_dwMasterFlags & (MSF_DECIDE | MSF_NOKEEP)) == (MSF_DECIDE | MSF_NOKEEP));
	squad.Update();
	CHECK(squad.m_pTemplate);
	CHECK(squad.m_fTemplateStartTime == now);
}

TEST_CASE("A template whose roles don't suit the friends makes way for the next, and comes back later") {
	std::string plans = TWO_PLANS;
	plans.replace(plans.find("template first\n"), 15, "template first\n\tsuitability 90\n");
	SquadGame game({{0}, {1000}}, plans);
	game.actors[0]->m_fHealth = game.actors[1]->m_fHealth = 40;
	CTAIMaster& squad = game.Unite(2);
	while (squad.m_Candidates[0].blockedUntil == 0) {
		squad.m_dwMasterFlags |= MSF_NOKEEP;
		DecideWith(squad, 40);
	}
	CHECK(squad.m_nTemplate == 1);
	CHECK(squad.m_Candidates[0].blockedUntil == g_fAITime + 7);
	CHECK(squad.m_Friends[0].m_nRole == 0);
	CHECK(squad.m_Friends[1].m_nRole == 1);
}

TEST_CASE("Friends fight the forced target, or otherwise the enemy whom they see best") {
	SquadGame game({{0}, {1000}, {9000, "rebel"}, {30000, "rebel"}}, TWO_PLANS);
	CTAIMaster& squad = game.Unite(2);
	squad.AddEnemy(0, game.actors[2], 80);
	squad.AddEnemy(0, game.actors[3], 10);
	squad.Update();
	CHECK(game.actors[0]->m_nEnemyUID == game.actors[2]->m_nUID);
	squad.m_nForcedTarget = game.actors[3]->m_nUID;
	squad.m_dwMasterFlags |= MSF_CHOOSEENEMIES;
	squad.Update();
	CHECK(game.actors[0]->m_nEnemyUID == game.actors[3]->m_nUID);
	CHECK(game.actors[1]->m_nEnemyUID == game.actors[3]->m_nUID);

	// One who has died out of sight comes last.
	squad.m_nForcedTarget = EntityUid::None;
	game.actors[2]->m_nUID = EntityUid(i32(game.actors[2]->m_nUID) + 1000);
	squad.m_dwMasterFlags |= MSF_CHOOSEENEMIES;
	squad.Update();
	CHECK(game.actors[0]->m_nEnemyUID == game.actors[3]->m_nUID);
}

TEST_CASE("When many squads have much to measure, each has its turn within a few frames") {
	static constexpr i32 SQUADS = 12, ENEMIES = 8;
	std::vector<SquadGame::Soldier> soldiers;
	for (i32 i = 0; i < SQUADS + ENEMIES; i++) {
		soldiers.push_back({f32(i) * 1500, i < SQUADS ? "nazi" : "rebel"});
	}
	SquadGame game(soldiers, R"(
description far
condition always
	weight 50
template plan
	command wait checkalarm
	role one mandatory
		prefers EnemyRoleReachment
		behavior wait
			variant only wait
	step only
		plays one wait
group all
	choice plan always
type soldier all
)");
	for (i32 i = 0; i < SQUADS; i++) {
		game.actors[size_t(i)]->AIC_WakeUp();
		for (i32 enemy = 0; enemy < ENEMIES; enemy++) {
			game.SquadOf(size_t(i)).AddEnemy(0, game.actors[size_t(SQUADS + enemy)], 50);
		}
	}
	const auto countDecided = [&] {
		return std::count_if(game.actors.begin(), game.actors.begin() + SQUADS, [](CActor* actor) { return actor->m_nEnemyRecord != -1; });
	};
	g_fAITime += 0.01f;
	UpdateAllMasters();
	CHECK(countDecided() >= 4);
	CHECK(countDecided() < SQUADS);
	for (i32 i = 0; i < 3; i++) {
		g_fAITime += 0.01f;
		UpdateAllMasters();
	}
	CHECK(countDecided() == SQUADS);
}
