#include "tests/scripting/text_machines/script_game.h"

#include "game/core/random.h"
#include "game/scripting/text_machines/state_machine.h"

using Lines = std::vector<std::string>;

TEST_CASE("a machine leaves a state in one frame and enters the next in another") {
	ScriptGame game;
	game.Run(R"(
		state a { on_entry { debugprint ( a ) } on_exit { debugprint ( xa ) } states {
			b default
		} }
		state b { on_entry { debugprint ( b ) } on_exit { debugprint ( xb ) } states {
			_previous default
		} }
	)");
	for (i32 round = 0; round < 2; round++) {
		CHECK(game.Frame() == Lines{"a", "xa"});
		CHECK(game.Printed("TID0: a"));
		CHECK(game.Frame() == Lines{"b", "xb"});
	}
}

TEST_CASE("a state is entered once, and a transition to itself is none") {
	ScriptGame game;
	game.Run(R"(
		state a { on_entry { debugprint ( in ) } on_exit { debugprint ( out ) } states {
			a default
		} }
	)");
	CHECK(game.Frame() == Lines{"in"});
	CHECK(game.Frame(3).empty());
}

TEST_CASE("only the second number of a time counts") {
	ScriptGame game;
	game.host.frameMilliseconds = 100;
	game.Run(R"(
		state a { time ( 0.1 0.5 ) states {
			b time_done
		} }
		state b { on_entry { debugprint ( late ) } }
	)");
	// Entered in the first frame; 600 ms later more than half a second has passed.
	CHECK(game.Frame(7).empty());
	CHECK(game.Frame() == Lines{"late"});
}

TEST_CASE("conditions are tried in order, and only as far as needed") {
	ScriptGame game;
	CStateMachine machine;
	REQUIRE(machine.LoadStates(R"(
		state a { states {
			b dying chance ( 99 )
			b !default
			c chance ( 99 ) !dying
			b default
		} }
		state b { } state c { }
	)"));
	SeedRandom(5);
	machine.ProcessState(*g_pSMScheduler);
	const i32 after = Random();
	CHECK(machine.GetCurrentState() == 2);
	SeedRandom(5);
	Random();
	CHECK(Random() == after); // one number was used
}

TEST_CASE("a traced machine tells each thing that it does") {
	ScriptGame game;
	g_pSMScheduler->DebugThread(game.Run(R"(
		state a { animation {
			run dying
			stand
		} on_entry { solid } on_exit { not_solid } states {
			b default
		} }
		state b { }
	)"),
	                            true);
	CHECK(game.Frame() == Lines{"a", "ON_ENTRY", " CMD 0x107", "ANIMATIONS", " EXP: 0x000 FALSE", " EXP: 0x001 TRUE", "   ANIM: 'stand'",
	                            " EXP: 0x001 TRUE", "ON_EXIT", " CMD 0x108"});
	CHECK(game.Frame() == Lines{"b", "ON_ENTRY", "ANIMATIONS"});
}

TEST_CASE("conditions among commands, and commands among conditions, are skipped with their arguments") {
	ScriptGame game;
	game.Run(R"(
		state a { on_entry { chance ( 259 ) debugprint ( after ) } states {
			b active ( 0 )
			c !active ( 10 ) default
		} }
		state b { on_entry { debugprint ( b ) } }
		state c { on_entry { debugprint ( c ) } }
	)");
	CHECK(game.Frame(2) == Lines{"after", "c"});
}
