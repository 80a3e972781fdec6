#include <doctest/doctest.h>

#include "engine/event_args.h"
#include "tests/support/test_host.h"

TEST_CASE("Variables: registration, import, defaults") {
	TestHost test;
	IConsole& console = *gm->pConsole;

	SUBCASE("a value that was set before the registration stays") {
		console.SetVariableString("early", "12.5abc");
		CHECK(console.RegisterInt("early", 0, 0) == nullptr);
		CVarRecord* record = console.RegisterInt("early", 3, 0x10);
		CHECK(record->integer == 12);
		CHECK(record->value == 12.5f);
		CHECK(record == console.RegisterFloat("early", 9, 0));
		CHECK(record == console.RegisterInt("early", 0, 0));
		console.ResetVariable("early");
		CHECK(record->integer == 3);
	}
	SUBCASE("unknown names") {
		CHECK(console.RegisterInt("nobodys", 0, 0) == nullptr);
		CHECK(console.FindVariable("nobodys") == nullptr);
		CHECK(console.GetVariableInt("nobodys") == 0);
		CHECK(console.GetVariableString("nobodys") == nullptr);
	}
	SUBCASE("the host's own variables are there to import") {
		CVarRecord* gravity = console.RegisterInt("sv_level_gravity", 0, 0);
		REQUIRE(gravity);
		CHECK(gravity->value == 9800.0f);
		CHECK(std::string(console.GetVariableString("sv_level_minnormal")) == "0.700000");
	}
}

static std::vector<std::string> s_calls;

static void Note(CVarsContainer& words) {
	std::string call = std::to_string(gm->GetCommandClient()) + ":";
	for (i32 i = 0; i < words.count; i++) {
		call += std::string(" ") + words.GetString(i);
	}
	s_calls.push_back(call);
}

static void Outer(CVarsContainer& words) {
	Note(words);
	gm->pCmd->ExecuteText("note inner", EXEC_NOW);
	gm->pCmd->ExecuteText("note later", EXEC_APPEND);
}

TEST_CASE("Commands run at once or with the next frame, as the client who gave them") {
	TestHost test;
	Commands& commands = test.host.commands;
	commands.Forget();
	commands.AddCommand("note", Note, 0x10);
	commands.AddCommand("outer", Outer, 0x90);
	s_calls.clear();

	commands.Run(3, "outer \"two words\" (1 2 3)");
	CHECK(s_calls == std::vector<std::string>{"3: outer two words 1 2 3", "3: note inner"});
	test.host.RunFrame();
	CHECK(s_calls.size() == 3);
	CHECK(s_calls.back() == "3: note later");
	CHECK(gm->GetCommandClient() == -1);

	commands.Run(-1, "sv_cheats 1\nnote a\n\ntogglemenu");
	CHECK(gm->pConsole->GetVariableInt("sv_cheats") == 1);
	CHECK(s_calls.back() == "-1: note a");
	CHECK(test.Printed("togglemenu"));
	commands.Forget();
}

TEST_CASE("Players run what is meant for them, and what a command of theirs needs; the rest is the administrators'") {
	TestHost test;
	Host& host = test.host;
	host.console.SetVariableInt("sv_maxclients", 3);
	host.commands.Forget();
	const std::pair<const char*, u32> all[] = {{"plain", 0x10}, {"open", 0x90}, {"cheat", 0x92}, {"developer", 0x890}};
	for (const auto& [name, flags] : all) {
		host.commands.AddCommand(name, Note, flags);
	}
	const auto runAll = [&](i32 client) {
		s_calls.clear();
		host.commands.Run(client, "sv_cheats 0\nplain\nopen\ncheat\ndeveloper\nsv_cheats 1");
		return s_calls.size() + (host.console.GetVariableInt("sv_cheats") ? 10 : 0);
	};
	CHECK(runAll(-1) == 14);
	CHECK(runAll(0) == 14);
	host.console.SetVariableInt("sv_cheats", 0);
	CHECK(runAll(1) == 1);
	CHECK(s_calls[0] == "1: open");
	CHECK(test.Printed("client 1 may not use \"sv_cheats\""));
	host.admins.insert(1);
	CHECK(runAll(1) == 14);
	host.admins.clear();
	host.console.SetVariableInt("sv_cheats", 0);
	host.console.SetVariableInt("sv_dedicated", 1);
	CHECK(runAll(0) == 1);
	host.commands.Forget();
}
