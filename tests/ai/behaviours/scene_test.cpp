// Scenes that scripts let an actor play.
#include "tests/ai/actor/actor_game.h"

#include "game/ai/behaviours/behavior.h"
#include "game/core/ai_timer.h"
#include "game/scripting/lua/lua_script.h"

// A spawned actor plays them beside the guard.
struct SceneGame : ActorGame {
	SceneGame() {
		actor->SetName("guard", false);
		host.console.SetVariableFloat("lua_script_log", 1);
		Run("hero = SPT_SpawnActor('models/mifs/characters/sentry.mif', EntityPtr('guard', 'CEntity'), 'hero')\n"
		    "function OnBehaviorEnd_hero(info) con_print('ended', info.scr_name, info.beh_res) end");
		hero = static_cast<CActor*>(g_pEM->FindEntityByName("hero"));
		REQUIRE(hero);
		actor->Delete();                  // he would shoot
		host.ConnectClient(0, "Visitor"); // actors sleep until somebody comes
		mark = g_pEM->Create(ET_CUSTOM);
		mark->SetName("mark", false);
		mark->SetOrigin(hero->origin + QVec3{0, 0, -5000}); // yaw 90
		mark->SetEuler({0, 200, 0});
		host.RunFrames(30);
	}
	void Run(const std::string& text) { REQUIRE(g_pLuaScript->DoBuffer(text, "test") == LS_DONE); }
	void Play(const std::string& states, const std::string& words) {
		Run("function ScriptBehavior_show(info) local b = info.pBehavior " + states + " end");
		REQUIRE(hero->AIT_SetBehavior(-1, ("script show " + words).c_str()));
		startTime = g_fAITime;
	}
	// Seconds until he plays the animation, or for an empty name until the scene ends.
	f32 WaitFor(const std::string& animation) {
		for (i32 frame = 0; frame < 1000; frame++) {
			host.RunFrames(1);
			if (animation.empty() ? !hero->m_pRootBehavior : hero->GetLowAnimationName() == animation) {
				return g_fAITime - startTime;
			}
		}
		return -1;
	}

	CActor* hero = nullptr;
	CEntity* mark = nullptr;
	f32 startTime = 0;
};

TEST_CASE_FIXTURE(SceneGame, "A scene plays its states one after the other") {
	Play("b:AddScriptState('time', 'stay', 2.5) b:AddScriptState('anim', 'humor1', 1)", "");
	const f32 change = WaitFor("humor1");
	CHECK(change > 2.5f);
	CHECK(change < 2.6f);
	CHECK(hero->m_fCryMuteTime > g_fAITime);
	CHECK(WaitFor("") > 3);
	CHECK(Count("ended	show	524288") == 1);
	CHECK(hero->m_iForcedAnimIndexLo == -1);
	CHECK(hero->m_fCryMuteTime <= g_fAITime + 0.1f);
}

TEST_CASE_FIXTURE(SceneGame, "An animation plays as often as the scene says, and ends even if the scene asks for more frames than it has") {
	Play("b:AddScriptState('anim', 'humor1', 1)", "");
	const f32 once = WaitFor("");
	REQUIRE(once > 0);
	host.RunFrames(60);
	Play("b:AddScriptState('anim', 'humor1', 500) b:AddScriptState('anim', 'humor1', 1)", "");
	CHECK(WaitFor("") > once + 1.5f);
}

TEST_CASE_FIXTURE(SceneGame, "A loop needs two states, and goes on until somebody else comes") {
	Play("b:AddScriptState('anim', 'humor1', 1)", "none (loop, attack)");
	CHECK(WaitFor("") > 0);
	Play("b:AddScriptState('time', 'humor1', 0.1) b:AddScriptState('time', 'humor2', 0.1)", "none loop");
	for (const char* animation : {"humor2", "humor1", "humor2"}) {
		CHECK(WaitFor(animation) > 0);
	}
	CHECK(hero->m_pRootBehavior);
	CHECK(hero->AIT_SetBehavior(-1, "none"));
	CHECK(hero->m_iForcedAnimIndexLo == -1);
}

TEST_CASE_FIXTURE(SceneGame, "Who was on his way stays at his place between one scene and the next") {
	Run("function OnBehaviorEnd_hero() PostQEvent('hero', ET_SetBehavior, 'script show') end");
	hero->m_dwActorControl |= AICS_FORWARD;
	Play("b:AddScriptState('time', 'stay', 0.5)", "");
	host.RunFrames(20);
	const QVec3 place = hero->origin;
	host.RunFrames(100);
	CHECK(VectorLength(hero->origin - place) < 10);
}

TEST_CASE_FIXTURE(SceneGame, "He faces his mark, ducked where the animation is, and stops when it is gone") {
	const auto facing = [&](const char* look) {
		Play("b:AddScriptState('time', 'stay_dck', 100)", std::string("mark none ") + look);
		host.RunFrames(3);
		return hero->m_BodyYaw.target;
	};
	CHECK(facing("lookasmark") == doctest::Approx(200));
	CHECK(facing("looktomark") == doctest::Approx(90));
	CHECK(facing("turntomark") == doctest::Approx(90));
	CHECK((hero->m_dwActorControl & AICS_DUCK) != 0);
	mark->Delete(); // it leaves the table a second later
	CHECK(WaitFor("") < 1.5f);
}

TEST_CASE_FIXTURE(SceneGame, "Mistakes in a scene are reported") {
	Play("b:AddScriptState('anim', 'fly_away')", "");
	CHECK(Count("CTAIBScript::AddScriptState - animation <fly_away> not exist!") == 1);
	CHECK(WaitFor("") < 0.3f);
	Play("for i = 1, 17 do b:AddScriptState('anim', 'humor' .. i - i + 1) end", "");
	CHECK(Count("has 16 states already") == 1);
	REQUIRE(hero->AIT_SetBehavior(-1, "script nobody_knows"));
	CHECK(WaitFor("") >= 0);
	CHECK(Count("ended	nobody_knows	524288") == 1);
}

TEST_CASE_FIXTURE(SceneGame, "A saved scene goes on") {
	Play("b:AddScriptState('time', 'stay', 1) b:AddScriptState('time', 'humor1', 1)", "mark none turntomarkwithhead");
	CHECK(WaitFor("humor1") > 1);
	REQUIRE(host.Save("scene") == "");
	REQUIRE(host.Load("scene") == "");
	hero = static_cast<CActor*>(g_pEM->FindEntityByName("hero"));
	REQUIRE(hero);
	host.RunFrames(2);
	REQUIRE(hero->m_pRootBehavior);
	CHECK(hero->GetLowAnimationName() == std::string("humor1"));
	const f32 end = WaitFor("");
	CHECK(end > 1.8f);
	CHECK(end < 2.3f);
}
