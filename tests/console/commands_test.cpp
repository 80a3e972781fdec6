#include <doctest/doctest.h>

#include <set>

#include "game/console/command_table.h"
#include "game/console/command_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/entities/level_game.h"

extern "C" void GetQuarnGameAPI(GameImport* import, GameExport* exports);

TEST_CASE("the host gets every command once, each with a handler of its own") {
	TestHost test;
	REQUIRE(test.host.StartModule(GetQuarnGameAPI) == "");
#define COMMAND_NAME(name, flags) #name,
	const std::vector<std::string> listed = {FOR_EACH_GAME_COMMAND(COMMAND_NAME)};
#undef COMMAND_NAME
	std::set<std::string> names;
	std::set<CommandHandler> handlers;
	for (const Command& command : test.host.commands.All()) {
		names.insert(command.name);
		handlers.insert(command.handler);
	}
	CHECK(names == std::set<std::string>(listed.begin(), listed.end()));
	CHECK(names.size() == listed.size());
	CHECK(handlers.size() == listed.size());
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
