#include "tests/scripting/text_machines/script_game.h"

#include <cstring>

#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/scripting/text_machines/sm_state.h"

using Lines = std::vector<std::string>;

// Prints its name in each frame.
static std::string Ticker(const std::string& name) {
	return "state a { on_entry { debugprint ( " + name +
	       " ) } states {\nb default\n} }\n"
	       "state b { on_entry { debugprint ( " +
	       name + " ) } states {\na default\n} }";
}

TEST_CASE("threads run out, and the lowest free one is taken") {
	ScriptGame game;
	game.host.console.SetVariableInt("game_maxsmthreads", 2);
	DeleteObject(g_pSMScheduler);
	g_pSMScheduler = MakeObject<CSMScheduler>(TAG_PERMANENT);
	game.Write("levels/hall/scripts/tick", Ticker("tick"));
	for (i32 i = 0; i < 3; i++) {
		game.host.commands.Run(-1, "thread_run some\\folder\\tick");
	}
	CHECK(game.Printed("CSMScheduler::NewThread : Can't start new thread - out of threads."));
	CHECK(game.Frame() == Lines{"tick", "tick"});
	game.host.commands.Run(-1, "thread_kill 0");
	CHECK(game.Frame() == Lines{"tick"});
	CHECK(game.Printed("TID1: tick"));
	game.host.commands.Run(-1, "thread_run tick $client0 named");
	game.host.commands.Run(-1, "thread_list");
	CHECK(game.Printed("  0                          named             "));
	CHECK(game.Printed("Total: 2 (working: 2) Max: 2"));
	game.host.commands.Run(-1, "thread_kill 2");
	CHECK(game.Printed("CSMScheduler::KillThread : wrong TID 2"));
	game.host.commands.Run(-1, "thread_run nothing");
	CHECK(game.Printed("out of threads"));
	game.host.commands.Run(-1, "thread_kill ALL");
	CHECK(game.Frame().empty());
	game.host.commands.Run(-1, "thread_run nothing");
	CHECK(game.Printed("CSMScheduler::NewThread : Can't compile script nothing, thread is not created"));
}

TEST_CASE("a script can stop, restart and suspend its own thread") {
	ScriptGame game;
	const size_t memory = game.host.memory.AllocatedInTag(TAG_LEVEL);
	game.Write("levels/hall/scripts/tick", Ticker("tick"));
	game.Run("state a { on_entry { execute ( \"thread_kill 0\" ) debugprint ( last ) } }");
	CHECK(game.Frame() == Lines{"last"});
	CHECK(game.Frame().empty());
	CHECK(game.host.memory.AllocatedInTag(TAG_LEVEL) == memory);

	// Its number goes to another thread, which begins in the next frame.
	CHECK(game.Run("state a { on_entry { execute ( \"thread_kill 0\" ) execute ( \"thread_run tick\" ) end_thread } }") == 0);
	CHECK(game.Frame().empty());
	CHECK(game.Frame(2) == Lines{"tick", "tick"});
	CHECK(g_pSMScheduler->GetThreadScriptName(0) == std::string("tick"));

	CHECK(game.Run("state a { on_entry { execute ( \"thread_suspend all on\" ) } states {\nb default\n} } "
	               "state b { on_entry { debugprint ( awake ) } }") == 1);
	CHECK(game.Frame() == Lines{"tick"});
	CHECK(game.Frame(3).empty());
	game.host.commands.Run(-1, "thread_suspend 1 off");
	CHECK(game.Frame() == Lines{"awake"});

	game.Run("state a { on_entry { end_thread debugprint ( end ) } }");
	CHECK(game.Frame() == Lines{"end"});
	CHECK(g_pSMScheduler->GetThreadScriptName(2) == std::string());
}

TEST_CASE("a thread ends with its entity, also while it is suspended") {
	ScriptGame game;
	CEntity* dummy = g_pEM->Create(ET_DUMMY);
	REQUIRE(dummy);
	game.Write("levels/hall/scripts/tick", Ticker("tick"));
	const i32 thread = dummy->SetStateMachine("tick");
	CHECK(dummy->GetStateMachineName() == std::string("tick"));
	CHECK(dummy->SetStateMachine("tick") == thread);
	g_pSMScheduler->SuspendThread(thread, true);
	dummy->Delete();
	game.Frame();
	CHECK_FALSE(g_pSMScheduler->IsThreadOfEntity(thread, dummy->dwNumber));

	// Without its entity a script drives the scheduler.
	g_pSMScheduler->NewThread("tick", "tick", dummy->dwNumber);
	CHECK(game.Printed("can't link thread to invalid or dead entity"));
	CHECK(game.Frame() == Lines{"tick"});
}

TEST_CASE("timers run on their own") {
	ScriptGame game;
	game.host.frameMilliseconds = 500;
	game.Run(R"(
		state a { on_entry { addtimer ( t ) } states {
			b !timer_less ( t 150 )
		} }
		state b { on_entry { deltimer ( t ) debugprint ( done ) } }
	)");
	CHECK(game.Frame(4).empty()); // 1.5 seconds are over in the fourth
	CHECK(game.Frame() == Lines{"done"});
	CHECK(g_pSMScheduler->GetTimer("t") == 0);
	CHECK(game.Printed("CSMScheduler::GetTimer : no timer 't' exists"));
	for (i32 i = 0; i < 33; i++) {
		g_pSMScheduler->AddTimer("t");
	}
	CHECK(game.Printed("can't add timer - limit of 32 timers hit"));
	REQUIRE(game.host.StartLevel("hall") == "");
	g_pSMScheduler->DeleteTimer("t");
	CHECK(game.Printed("CSMScheduler::DeleteTimer : no timer 't' exists"));
}

TEST_CASE("the trace file names the thread and its entity") {
	ScriptGame game;
	game.host.console.SetVariableInt("game_log_sm", 1);
	CEntity* dummy = g_pEM->Create(ET_DUMMY);
	dummy->SetName("lamp", false);
	game.Run("state a { on_entry { debugprint ( \"50% on\" ) } }");
	game.Run("state a { on_entry { debugprint ( off ) } }", dummy->dwNumber);
	game.Frame();
	CHECK(game.Read("sm.log") == "TID0 [NOENT](test0): 50% on\nTID1 " + std::to_string(dummy->dwNumber) + ":[lamp](test1): off\n");
}

namespace {

struct SavedScripts : ScriptGame {
	void Save() {
		CMedia media(false);
		REQUIRE(media.OpenForWrite("scripts", "sav"));
		g_pSMScheduler->Archive(media);
		media.Close();
		REQUIRE_FALSE(media.failed);
	}
	bool Load() {
		CMedia media(false);
		REQUIRE(media.OpenForRead("scripts", "sav"));
		g_pSMScheduler->Archive(media);
		media.Close();
		return !media.failed;
	}
};

} // namespace

TEST_CASE("saved threads go on where they were") {
	SavedScripts game;
	CEntity* dummy = g_pEM->Create(ET_DUMMY);
	game.Run("state a { states {\nb default\n} } state b { on_entry { debugprint ( next ) addtimer ( t ) } }");
	game.Write("levels/hall/scripts/tick", Ticker("tick"));
	REQUIRE(dummy->SetStateMachine("tick") == 1);
	game.Frame();
	game.Save();
	CHECK(game.Frame() == Lines{"next"});
	game.Frame(10);

	g_pSMScheduler->KillAllThreads();
	dummy->m_nStateMachineThread = -1;
	REQUIRE(game.Load());
	CHECK(dummy->m_nStateMachineThread == 1);
	CHECK(g_pSMScheduler->GetThreadScriptName(0) == std::string("test0"));
	CHECK(game.Frame() == Lines{"next"});
	CHECK(game.Printed(": tick")); // the entity's own line
	CHECK(game.Frame().empty());
}

TEST_CASE("a saved thread of an entity that is gone doesn't pass to the next one in its place") {
	SavedScripts game;
	CEntity* gone = g_pEM->Create(ET_DUMMY);
	game.Run("state a { states {\nb default\n} } state b { on_entry { debugprint ( driven ) } }", gone->dwNumber);
	g_pEM->ReleaseSlot(gone->dwNumber);
	CEntity* next = g_pEM->Create(ET_DUMMY);
	REQUIRE(next->dwNumber == gone->dwNumber);
	delete gone;
	game.Save();
	REQUIRE(game.Load());
	CHECK(next->m_nStateMachineThread == -1);
	game.Frame();
	CHECK_FALSE(g_pSMScheduler->IsThreadOfEntity(0, next->dwNumber));
}

TEST_CASE("as many threads and timers as can be had can be saved") {
	SavedScripts game;
	game.host.console.SetVariableInt("game_maxsmthreads", 1000000);
	game.host.console.SetVariableInt("game_maxsmtimers", 1000000);
	game.Restart();
	game.Save();
	CHECK(game.Load());
}

TEST_CASE("a damaged machine in a save ends, and the others go on") {
	static constexpr size_t NAME = offsetof(SMState, name) + offsetof(TShortString, text);
	const std::pair<size_t, i32> damages[] = {
		{offsetof(SMState, entryCommands.count), 1000},
		{offsetof(SMState, transitions.words) + 4, 0}, // the entry's length
		{offsetof(SMState, transitions.words), 7},     // its target
		{offsetof(SMState, nStrEnts), 65},
	};
	for (const auto& [offset, value] : damages) {
		CAPTURE(offset);
		SavedScripts game;
		game.Run("state broken { on_entry { debugprint ( first ) } states {\nbroken default\n} }");
		game.Run("state whole { on_entry { debugprint ( second ) } }");
		game.Save();
		std::string saved = game.Read("saves/scripts.sav");
		const size_t name = saved.find("broken");
		REQUIRE(name != saved.npos);
		std::memcpy(&saved[name - NAME + offset], &value, sizeof value);
		game.Write("saves/scripts.sav", saved);
		CHECK(game.Load());
		CHECK(game.Printed("Script test0 is damaged in the saved game: it ends"));
		CHECK(game.Frame() == Lines{"second"});
	}
}
