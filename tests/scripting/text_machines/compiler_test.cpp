#include <doctest/doctest.h>

#include "game/scripting/text_machines/sm_tokens.h"
#include "game/scripting/text_machines/state_machine.h"
#include "tests/support/test_host.h"

namespace {

using Words = std::vector<i32>;

Words WordsOf(const SMWordList& list) {
	return {list.words, list.words + list.count};
}

std::vector<std::string> StringsOf(const SMState& state) {
	return {state.strings, state.strings + state.nStrEnts};
}

// The compiled entry commands of a script that has only these.
struct CommandTest : TestHost {
	CStateMachine machine;

	const SMState& Compile(const std::string& commands) {
		REQUIRE(machine.LoadStates("state a { on_entry { " + commands + " } }"));
		return machine.GetStates()[0];
	}
};

} // namespace

TEST_CASE("a script becomes lists of words") {
	TestHost test;
	CStateMachine machine;
	REQUIRE(machine.LoadStates(R"(
		startfrom Open       // letter case doesn't count
		state closed {
			animation {
				shut !anim_done chance ( 0.9 )
				Idle
			}
			time ( 0.5 2.5 )
			states {
				open time_done !var_eq ( door -2.9 )
				_previous
			}
			on_entry { debugprint ( "Left, Right" ) debugprint ( Lower )
				fade ( 7 1500 ) }
			on_exit { open_self }
		}
		state open { states { closed default
		} }
	)"));
	REQUIRE(machine.GetStates().GetCount() == 3);
	CHECK(machine.GetCurrentState() == 1);
	const SMState& closed = machine.GetStates()[0];
	CHECK(closed.name.text == std::string("closed"));
	CHECK(WordsOf(closed.animations) == Words{0, 6, 2, 7, 2, 0, 1, 3, 0, -1});
	CHECK(WordsOf(closed.transitions) == Words{1, 7, 2, 4, 25, 2, -2, -2, 3, 0, -1});
	CHECK(WordsOf(closed.entryCommands) == Words{259, 3, 259, 4, 538, 7, 1500, -1});
	CHECK(WordsOf(closed.exitCommands) == Words{257, -1});
	CHECK(StringsOf(closed) == std::vector<std::string>{"shut", "idle", "door", "Left, Right", "lower"});
	CHECK(closed.time1 == 0.5f);
	CHECK(closed.time2 == 2.5f);
	CHECK(WordsOf(machine.GetStates()[1].transitions) == Words{0, 4, 1, 0, -1});
	CHECK(machine.GetStates()[2].transitions.count == 0);
	CHECK(test.recorder.Texts(LogKind::Error).empty());
}

TEST_CASE("words of a script") {
	struct Case {
		const char* text;
		std::vector<std::string> tokens;
	};
	const Case cases[] = {
		{"A,b;c:d\te", {"a", "b", "c", "d", "e"}},
		{"one // two \"three\nFour //", {"one", "four"}},
		{"\"Ab\" \"Ab Cd, e\" \"\" x", {"Ab", "Ab Cd, e", "", "x"}},
		{"\"open\nnext", {"open", "next"}},
		{"\"to the end", {"to the end"}},
		{"\"", {""}},
		{"a(b) //", {"a(b)"}},
	};
	for (const Case& c : cases) {
		CAPTURE(c.text);
		std::vector<std::string> tokens;
		std::string_view text = c.text;
		for (TShortString token; CStateMachine::NextToken(text, token);) {
			tokens.push_back(token.text);
		}
		CHECK(tokens == c.tokens);
	}
	const std::string longWord(200, 'x');
	std::string_view text = longWord;
	TShortString token;
	CHECK(CStateMachine::NextToken(text, token));
	CHECK(token.length == 127);
	CHECK(text.empty());
}

TEST_CASE("mistakes in a script are reported, and its correct parts still work") {
	struct Case {
		const char* text;
		const char* report;
		Words transitions;
	};
	const Case cases[] = {
		{"state a { states {\nnowhere default\na dying\n} }", "Unknown state 'nowhere'", {0, 4, 1, 10, -1}},
		{"state a { states {\na flying dying\n} }", "Unknown token 'flying'", {0, 4, 1, 10, -1}},
		{"state a { states {\na chance ( 1 2 ) dying\n} }",
	     "Arguments mismatch in expression 'chance' (2 instead of 1)",
	     {0, 6, 2, 2, 1, 10, -1}},
		{"state a { states {\na var_eq ( v )\na dying\n} }",
	     "Arguments mismatch in expression 'var_eq' (1 instead of 2)",
	     {0, 6, 1, 24, 0, 0, 0, 4, 1, 10, -1}},
		{"state a { states {\na state\n} }", "Unknown token 'state'", {0, 3, 0, -1}},
		{"startfrom _previous state a { states {\na\n} }", "Unknown state specified in 'startfrom'", {0, 3, 0, -1}},
		{"state a { what states {\na\n} }", "Unrecognized token 'what'", {0, 3, 0, -1}},
		{"state a { states {\na\n} } end", "Unknown keyword 'end'", {0, 3, 0, -1}},
	};
	for (const Case& c : cases) {
		CAPTURE(c.text);
		TestHost test;
		CStateMachine machine;
		REQUIRE(machine.LoadStates(c.text));
		CHECK(test.recorder.Has(LogKind::Error, c.report));
		CHECK(test.recorder.Texts(LogKind::Error).size() == 1);
		CHECK(WordsOf(machine.GetStates()[0].transitions) == c.transitions);
		CHECK(machine.GetCurrentState() == 0);
	}
	TestHost test;
	CHECK_FALSE(CStateMachine().LoadStates("door { }"));
	CHECK(test.recorder.Has(LogKind::Error, "Corrupted state file (no states)"));
}

TEST_CASE("an entry that doesn't fit into a state is left out completely") {
	CommandTest test;
	std::string many;
	for (i32 i = 0; i < 60; i++) {
		many += "fade ( 1 2 ) ";
	}
	const SMState& state = test.Compile(many + "open_self");
	CHECK(state.entryCommands.count == 128); // 42 fades, the door and the end
	CHECK(state.entryCommands.words[126] == SM_open_self);
	CHECK(state.entryCommands.words[127] == -1);
	CHECK(state.transitions.count == 0);
	CHECK(test.recorder.Texts(LogKind::Error).size() == 1);

	many.clear();
	for (i32 i = 0; i < 33; i++) {
		many += "var ( a b ) ";
	}
	const SMState& full = test.Compile(many);
	CHECK(full.nStrEnts == 64);
	CHECK(full.entryCommands.count == 32 * 3 + 1);
	CHECK(test.recorder.Has(LogKind::Error, "AddToStr : nStrEnts is greater than than limit ( 65 > 64 )"));

	CHECK(std::string(test.Compile("debugprint ( " + std::string(100, 'x') + " )").strings[0]) == std::string(63, 'x'));
}

TEST_CASE("a command with the wrong mark is no other command with other arguments") {
	CommandTest test;
	CHECK(WordsOf(test.Compile("!open_self").entryCommands) == Words{SM_close_self, -1});
	CHECK(WordsOf(test.Compile("!end_thread").entryCommands) == Words{-1});
	CHECK(test.recorder.Has(LogKind::Error, "Unknown token '!end_thread'"));
}
