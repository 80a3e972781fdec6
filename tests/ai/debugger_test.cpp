// The debugger of the AI: its menus, and its information about animations.
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "tests/ai/squads/squad_game.h"

TEST_CASE("The debugger shows the creatures that its menus offer, unless they have gone in the meantime") {
	SquadGame test({{.x = 0}, {.x = 3000}});
	for (CActor* actor : test.actors) {
		actor->AIC_WakeUp();
	}
	test.host.commands.Run(-1, "startdebug");
	REQUIRE(g_pTAIDebugger);
	g_pTAIDebugger->SelectMaster(0);
	test.host.QueueMenuChoice(1);
	test.RunFrames(1);
	CHECK(g_pTAIDebugger->m_nSelectedMaster == test.SquadOf(1).m_nId);
	g_pTAIDebugger->SelectActor(0);
	test.host.QueueMenuChoice(1);
	test.RunFrames(1);
	CHECK(g_pTAIDebugger->GetSelectedActor() == test.actors[1]);

	g_pTAIDebugger->SelectActor(0);
	test.actors[1]->AIC_Sleep();
	test.host.QueueMenuChoice(1);
	test.RunFrames(1);
	CHECK(!g_pTAIDebugger->GetSelectedActor());
	test.SquadOf(1).ForgetActor(test.actors[1]); // the squad ends with him
	test.RunFrames(2);
	CHECK(g_pTAIDebugger->m_nSelectedMaster == 0);
}

TEST_CASE("The debugger shows facts only with arguments that they take") {
	SquadGame test({{.x = 0}, {.x = 3000}});
	test.host.commands.Run(-1, "startdebug");
	REQUIRE(g_pTAIDebugger);
	const i32 variables = g_pAIManager->m_Brain.m_Variables.GetCount();
	CHECK(g_pTAIDebugger->AddParam("SafersForGC", 4, -1, -1) == -1);
	CHECK(g_pTAIDebugger->AddParam("SafersForGC", -1, -1, -1) == -1);
	CHECK(g_pTAIDebugger->AddParam("Variable", variables, -1, -1) == -1);
	CHECK(g_pTAIDebugger->AddParam("Safers", 0, -1, -1) == -1);
	CHECK(g_pTAIDebugger->AddParam("SafersForGC", 3, -1, -1) == 0);
	CHECK(g_pTAIDebugger->AddParam("Variable", variables - 1, -1, -1) == 1);
}

TEST_CASE("Animations are looked up in the list of the scripts") {
	SquadGame test({{.x = 0}, {.x = 3000}});
	test.folder.Write("scripts/animdebug.lua",
	                  "anim_table = { walk = { 'wlk_forward', 'run_forward' }, broken = { 'wlk_forward', 'fly' }, empty = {},\n"
	                  "singleanimation = { 'default' } }");
	test.host.commands.Run(-1, "startdebug");
	REQUIRE(g_pTAIDebugger);
	CHECK(!g_pTAIDebugger->CheckAnimations("walk"));
	CHECK(test.Printed("Not allowed debug actor!"));
	g_pTAIDebugger->SelectActor(i32(test.actors[0]->m_nUID));
	CHECK(g_pTAIDebugger->CheckAnimations("walk"));
	CHECK(!g_pTAIDebugger->CheckAnimations("broken"));
	CHECK(test.Printed("Not allowed: fly"));
	CHECK(!g_pTAIDebugger->CheckAnimations("empty"));
	CHECK(g_pTAIDebugger->CheckAnimations("DEFAULT"));
	CHECK(!g_pTAIDebugger->CheckAnimations("fly"));
}
