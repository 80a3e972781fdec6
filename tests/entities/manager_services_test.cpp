#include <doctest/doctest.h>

#include <algorithm>
#include <utility>

#include "game/core/events/event_names.h"
#include "game/core/level_state.h"
#include "tests/entities/frame_game.h"

static i32 CountText(const TestHost& test, const std::string& words) {
	i32 count = 0;
	for (const DrawnShape& shape : test.recorder.drawn) {
		count += DescribeShape(shape).find(words) != std::string::npos;
	}
	return count;
}

TEST_CASE("weapon events reach the body of the client that they name, as copies") {
	FrameGame game;
	CEntity* body = game.Join(0);
	for (i32 client : {0, 1, -1}) {
		EventPtr event = NewEvent(ET_NextWeapon);
		event->args.AddInt(client);
		CHECK(game.em.Send(std::move(event)));
	}
	CHECK(body->GetQueuedCount() == 1);
	CHECK(body->SelfCheck());
}

TEST_CASE("clearing the level removes the entities that scripts and physics have made") {
	FrameGame game;
	CEntity* player = game.Join();
	CEntity* fromLevel = game.Add(ET_DUMMY);
	fromLevel->dwFlags |= 0x4000;
	CEntity* fromScript = game.Add(ET_DUMMY);
	fromScript->m_dwState |= ESB_FROM_SCRIPT;
	CEntity* crate = game.Add(ET_SIMPLEPHYSIC);
	CEntity* rocket = game.Add(ET_PROJECTILE);
	game.em.ClearLevel();
	CHECK_FALSE(player->IsDead());
	CHECK_FALSE(fromLevel->IsDead());
	CHECK(fromScript->IsDead());
	CHECK(crate->IsDead());
	CHECK(rocket->IsDead());
}

TEST_CASE("developers see rooms, entities and waiting events") {
	FrameGame game(3);
	game.AddProbe(ET_DUMMY, 0);
	Probe* far = game.AddProbe(ET_DUMMY, 2);
	far->m_dwState &= ~ESB_WORLD_BOX_VALID;
	far->localBox = {{-far->origin}, {-far->origin}};
	gm->pConsole->SetVariableString("game_drawrooms", "2");
	game.em.DrawDebugStats();
	const size_t oneRoom = game.recorder.drawn.size();
	CHECK(oneRoom == 3); // the room's two boxes and the entity
	gm->pConsole->SetVariableString("game_drawrooms", "all");
	game.recorder.drawn.clear();
	game.em.DrawDebugStats();
	CHECK(game.recorder.drawn.size() == 6);
	gm->pConsole->SetVariableString("game_drawrooms", "-1");

	gm->pConsole->SetVariableInt("game_debug_update_stat", 12);
	game.recorder.drawn.clear();
	game.em.DrawDebugStats();
	CHECK(CountText(game, "ALL entities 0/2") == 1);
	CHECK(CountText(game, "1: monster") == 1);
	CHECK(game.Printed("PVS rooms 0"));

	std::FILE* file = std::fopen("dump.txt", "w+");
	game.em.DumpEntities(file);
	CHECK(std::ftell(file) == 0);
	far->Post(NewEvent(ET_Test));
	game.em.DumpEntities(file);
	std::fclose(file);
	const std::string dump = game.Read("dump.txt");
	CHECK(dump.starts_with("\n\n=============================================\n====="));
	CHECK(dump.find("\n1 ent 2[1]:") != dump.rfind("\n1 ent 2[1]:"));
	CHECK(dump.find("type:'dummy', num 1 \n\n") != dump.npos);
}

TEST_CASE("developers see the level drawn, each part with its own switch") {
	SampleFolder folder;
	TestGame game;
	CHECK(game.host.StartLevel("sample") == "");
	game.host.ConnectClient(0, "Visitor");
	game.host.RunFrames(2);
	CHECK(game.recorder.drawn.empty());
	static constexpr struct {
		const char* name;
		const char* value;
		const char* shows;
	} SWITCHES[] = {
		{"game_debug_update_stat", "1", "Updated rooms 1/4"},
		{"game_physic_draw_rooms", "1", "hall: "},
		{"game_physic_draw_collision", "1", "box"},
		{"game_physic_debug_print_body", "1", "num active geoms"},
		{"game_debug_ef_showstat", "2", "crate3 <simplephysic> r 2:yard"},
		{"game_debug_ef_showstat", "1", "Room: 2 'yard'"},
		{"game_drawrooms", "all", "box"},
		{"game_debugentities", "1", "terrace"},
	};
	for (const auto& [name, value, shows] : SWITCHES) {
		CAPTURE(name);
		const std::string off = game.host.console.GetVariableString(name);
		game.host.console.SetVariableString(name, value);
		game.host.RunFrame();
		CHECK(std::ranges::any_of(game.recorder.drawn,
		                          [shows](const DrawnShape& shape) { return DescribeShape(shape).find(shows) != std::string::npos; }));
		game.host.console.SetVariableString(name, off.c_str());
	}
}
