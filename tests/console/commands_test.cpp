#include <doctest/doctest.h>

#include <map>
#include <set>

#include "game/console/command_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/entities/level_game.h"

extern "C" void GetQuarnGameAPI(GameImport* import, GameExport* exports);

TEST_CASE("the host gets every command once, in order") {
	TestHost test;
	test.recorder.recordCalls = true;
	REQUIRE(test.host.StartModule(GetQuarnGameAPI) == "");
	test.recorder.recordCalls = false;
	std::vector<std::string> calls;
	for (const std::string& call : test.recorder.Texts(LogKind::Call)) {
		if (call.starts_with("ICommands::AddCommand(")) {
			calls.push_back(call);
		}
	}
	REQUIRE(calls.size() == 209);
	CHECK(calls.front() == "ICommands::AddCommand(\"dumpevents\", 2192)");
	CHECK(calls.back() == "ICommands::AddCommand(\"set_server_cfg_var\", 144)");
	CHECK(std::set<std::string>(calls.begin(), calls.end()).size() == 209);

	std::map<u32, i32> flags;
	std::set<CommandHandler> handlers;
	for (const Command& command : test.host.commands.All()) {
		flags[command.flags]++;
		handlers.insert(command.handler);
	}
	CHECK(flags == std::map<u32, i32>{{0xa90, 140}, {0x890, 29}, {0x90, 19}, {0x10, 10}, {0x810, 7}, {0x92, 3}, {0x18, 1}});
	CHECK(handlers.size() == 209);
	test.host.StopModule();
}

TEST_CASE("a command finds who gave it, and the entity of the developers") {
	LevelGame game;
	game.Start();
	static CEntity* found;
	found = nullptr;
	game.host.commands.AddCommand(
		"who", [](CVarsContainer&) { found = GetCommandEntity(); }, 0);
	game.host.commands.Run(-1, "who");
	CHECK(game.Printed("Invalid client"));
	game.host.commands.Run(0, "who");
	CHECK(game.Printed("You're not in game"));
	CHECK(found == nullptr);
	CHECK(GetDebugEntity() == nullptr);

	game.host.ConnectClient(0, "Ann");
	game.host.commands.Run(0, "who");
	REQUIRE(found);
	CHECK(found == game.em.GetLocalPlayer());
	CHECK(GetDebugEntity() == found);
	CEntity* dummy = game.em.Create(ET_DUMMY);
	game.em.m_nSelectedEntity = dummy->dwNumber;
	CHECK(GetDebugEntity() == dummy);
	game.em.m_nSelectedEntity = 4000;
	CHECK(GetDebugEntity() == nullptr);
}

TEST_CASE("words of commands count with the name") {
	LevelGame game;
	game.Start();
	const std::pair<const char*, const char*> cases[] = {
		{"thread_run", "thread_run <script_name> [entity name] [thread_name]"},
		{"thread_suspend 1", "thread_suspend { <TID> | all } <on/off>"},
		{"setvar a", "setvar <smvar> <value>"},
		{"update_compas_mark $client0", "Usage: update_compas_mark entity_name flags"},
		{"update_compas_mark nobody 1", "Error ! Entity with name 'nobody' not found."},
		{"physic_loadsystem", "Usage: physic_loadsystem <filename>"},
		{"physic_setmaxcontacts 1000 -5 0", "Max contacts = 128"},
		{"physic_quickstepparameters 0 5000", "Updates per second = 1\n"},
		{"physic_quickstepparameters", "Iterations = 1000\n"},
	};
	for (const auto& [line, answer] : cases) {
		CAPTURE(line);
		game.recorder.Clear();
		game.host.commands.Run(-1, line);
		CHECK(game.Lines().find(answer) != std::string::npos);
	}
	for (const char* silent : {"join a", "setteamname b c", "restart", "svbreak 1", "physic_step 3", "update_mission_timer 10 1"}) {
		game.recorder.Clear();
		game.host.commands.Run(-1, silent);
		CHECK(game.Lines() == "");
	}
}
