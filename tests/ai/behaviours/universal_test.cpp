// Behaviours that scripts describe as state machines.
#include "tests/ai/behaviours/behavior_game.h"

#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/universal_behavior.h"
#include "game/scripting/lua_machines/lua_sm_event.h"

// "said" collects the notes of its handlers.
struct UniversalGame : BehaviorGame {
	UniversalGame() {
		g_pAIManager = MakeObject<CAIManager>(TAG_LEVEL);
		Run("said = '' function say(...) for i = 1, arg.n do said = said .. tostring(arg[i]) .. ' ' end end\n"
		    "function ScriptBehavior_bow(info) info.pBehavior:AddScriptState('anim', 'bow') end\n"
		    "function CompositeBehavior_watch(info) info.pBehavior:AddCompositeState('checkalarm', 0.35) end\n");
	}
	~UniversalGame() {
		EndRoot();
		DeleteObject(g_pAIManager);
	}
	void Describe(const char* name, const std::string& states) { Run("RegisterUBehavior({" + states + "}, '" + name + "')"); }
	std::string Said() { return Run("local all = said said = '' return all"); }
	bool Send(const char* type) {
		CActor::ChainCall call(actor);
		return actor.m_pRootBehavior->ProcessScriptEvent({.type = type});
	}
	bool Archive(bool saving) {
		CMedia media(true);
		REQUIRE((saving ? media.OpenForWrite("beh", "sav") : media.OpenForRead("beh", "sav")));
		actor.m_pRootBehavior->Archive(media);
		media.Close();
		return !media.failed;
	}
};

TEST_CASE_FIXTURE(UniversalGame, "A machine starts behaviours and hears how they end") {
	Describe("guard",
	         "init = { on_entry = function(info, args) say(info.self_id, args:GetString(0)) info.pBeh:SetBehavior('composite watch') end,"
	         "  behavior_end = function(info) say('end', info.beh_res) return 'END' end, on_exit = function() say('out') end }");
	CBehavior& root = Start("universal Guard quietly");
	CHECK(root.GetName() == std::string("universal: guard - init"));
	CHECK(std::string(root.GetDebugInfo().text) == "Current state - init");
	CHECK(Said() == std::to_string(actor.dwNumber) + " quietly ");
	CHECK(Play(100) < 10);
	CHECK(Said() == "end 524288 ");
	CHECK(root.TakeResult() == ebrReady);
	CHECK(root.m_EventInfo.scr_name == "guard");
	CHECK(root.m_EventInfo.beh_res == ebrReady);
}

TEST_CASE_FIXTURE(UniversalGame, "Each state is entered once in a frame") {
	Describe("dizzy", "init = { on_entry = function() say('a') return 'other' end },"
	                  "other = { on_entry = function() say('b') return 'init' end }");
	Start("universal dizzy");
	CHECK(Said() == "a b ");
	Play(1);
	CHECK(Said() == "");
	Play(1);
	CHECK(Said() == "a b ");
}

TEST_CASE_FIXTURE(UniversalGame, "The timer of a state, its evaluation and the way back") {
	Describe("clock",
	         "init = { on_entry = function(info) info.pBeh:SetTimer(0.45) end, timer_end = function() say('ring') return 'Late' end },"
	         "late = { evaluate = function() say('late') return 'prev_state' end }");
	Start("universal clock");
	Play(4);
	CHECK(Said() == "");
	Play(1);
	CHECK(Said() == "ring ");
	Play(1);
	CHECK(Said() == "late ");
	CHECK(std::string(actor.m_pRootBehavior->GetDebugInfo().text) == "Current state - init");
}

TEST_CASE_FIXTURE(UniversalGame, "A state waits until the behaviour below agrees to end, and so does the end") {
	Describe("stubborn", "init = { on_entry = function(info) say('in') info.pBeh:DenyStop(true) end,"
	                     "on_script_event = function(info) return info.ev.type == 'free' and info.pBeh:DenyStop(false) or 'init' end }");
	Describe("boss", "init = { on_entry = function(info) info.pBeh:SetBehavior('universal stubborn') end,"
	                 "  on_script_event = function(info) if info.ev.type ~= 'free' then return info.ev.type end end,"
	                 "  behavior_end = function() say('never') end },"
	                 "next = { on_entry = function(info) say('next') info.pBeh:SetBehavior('universal stubborn') end,"
	                 "  on_script_event = function(info) if info.ev.type ~= 'free' then return info.ev.type end end }");
	const auto release = [this] { static_cast<CTAIBUniversal&>(*actor.m_pRootBehavior->m_pSubBehavior).m_bMayStop = true; };
	CBehavior& root = Start("universal boss");
	Play(2);
	CHECK(Said() == "in ");
	CHECK(!Send("next"));
	Play(2);
	CHECK(Said() == "");
	release();
	Play(1);
	CHECK(Said() == "next in ");
	CHECK(!Send("end"));
	CHECK(root.TakeResult() == ebrReady); // the actor takes it while it still runs
	CHECK(Play(3) == 3);
	CHECK(isRunning);
	release();
	CHECK(Play(3) == 1);
	CHECK(!isRunning);
	CHECK(Said() == "");
}

TEST_CASE_FIXTURE(UniversalGame, "An event out of the behaviour below doesn't end that at once") {
	Describe("nervous",
	         "init = { on_entry = function(info) info.pBeh:SetBehavior('checkalarm') end, on_script_event = function() return 'calm' end },"
	         "calm = { on_entry = function() say('calm') end }");
	Start("universal nervous");
	Play(2);
	CBehavior* below = actor.m_pRootBehavior->m_pSubBehavior;
	REQUIRE(below);
	{
		CActor::ChainCall running(actor); // as in its Evaluate
		CHECK(!Send("shot"));
		CHECK(actor.m_pRootBehavior->m_pSubBehavior == below);
	}
	Play(1);
	CHECK(Said() == "calm ");
	CHECK(!actor.m_pRootBehavior->m_pSubBehavior);
}

TEST_CASE_FIXTURE(UniversalGame, "A machine hears of the enemy while he is seen, and once when he is lost") {
	Describe("eye", "init = { detectenemy = function(info) say(info.enemy_id) end, lostenemy = function() say('lost') end }");
	Start("universal eye");
	CEntity& enemy = *g_pEM->Create(ET_ACTOR);
	actor.m_nEnemyIndex = enemy.dwNumber;
	actor.m_nEnemyUID = enemy.m_nUID;
	actor.m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
	Play(2);
	const std::string index = std::to_string(enemy.dwNumber) + " ";
	CHECK(Said() == index + index);
	actor.m_EnemyMemory.m_nEnemyMemoryState = EMS_LOST;
	Play(3);
	CHECK(Said() == "lost ");
}

TEST_CASE_FIXTURE(UniversalGame, "Mistakes in a machine are reported, and change nothing") {
	CHECK(Start("universal nobody").TakeResult() == ebrResultError);
	CHECK(Printed("CTAIBUniversal::SetParametrs: behavior <nobody> not exist"));
	Describe("clumsy", "init = { evaluate = function() return nothing.at_all end, on_script_event = function() return 'nowhere' end }");
	Start("universal clumsy");
	CHECK(Play(2) == 2);
	CHECK(Printed(":1: attempt to index global 'nothing'"));
	CHECK(!Send("any"));
	CHECK(std::string(actor.m_pRootBehavior->GetDebugInfo().text) == "Current state - init");
}

TEST_CASE_FIXTURE(UniversalGame, "A saved machine goes on in the same state") {
	Describe(
		"walker",
		"init = { evaluate = function(info, args) info.pBeh:SetBehavior('checkalarm') return 'walk' end },"
		"walk = { on_entry = function(info) info.pBeh:SetTimer(1) end, timer_end = function(info, args) say(args:GetString(0)) return 'end' end }");
	Start("universal walker home");
	Play(5);
	REQUIRE(Archive(true));
	EndRoot();
	actor.m_pRootBehavior = CreateBehavior(behavior_universal, &actor);
	REQUIRE(Archive(false));
	CHECK(actor.m_pRootBehavior->m_pSubBehavior);
	CHECK(actor.m_pRootBehavior->m_EventInfo.scr_name == "walker");
	CHECK(Play(100) < 10);
	CHECK(Said() == "home ");
}
