#include <doctest/doctest.h>

#include "engine/model.h"
#include "engine/world.h"
#include "game/core/bits.h"
#include "game/core/text/tokenizer.h"
#include "game/objects/doors/door.h"
#include "tests/entities/level_game.h"

TEST_CASE("map objects become entities, spawn positions, or nothing") {
	LevelGame game;
	game.host.console.SetVariableInt("game_entityfilter", ET_ACTOR);
	game.Start(LevelGame::Object("guard", 1, "0 500 0", "entity_type monster") +
	           LevelGame::Object("medikit", 2, "1000 500 0", "entity_type item") +
	           LevelGame::Object("start", 3, "2000 500 0", "entity_type spawn_position nosingleplayer") +
	           LevelGame::Object("thing", 4, "3000 500 0", "entity_type teapot") +
	           LevelGame::Object("wall", 5, "3000 500 0", "just a wall") + LevelGame::Object("mark", 6, "4000 500 0", "entity_type dummy"));
	REQUIRE(game.Present().size() == 2);
	CHECK(game.Present()[0]->m_dwType == ET_ITEM);
	const CEntity* mark = game.em.FindEntityByName("mark"); // its object is its model
	REQUIRE(mark);
	CHECK(mark->origin.x == 4000);
	CHECK(mark->room == 0);
	REQUIRE(game.em.m_nSpawnPositions == 1);
	CHECK(game.em.m_SpawnPositions[0].origin.x == 2000);
	CHECK(game.em.m_SpawnPositions[0].flags == SPF_NO_SINGLE_PLAYER);
	CHECK(game.Count(LogKind::Print, "Unknown entity type") == 1);
	CHECK(g_nParsedEntities[LowestSetBit(ET_ACTOR)] == 0);
	CHECK(g_nParsedEntities[LowestSetBit(ET_SPAWNPOSITION)] == 1);
	CHECK(game.recorder.Has(LogKind::Developer, "2 entities spawned"));
}

TEST_CASE("a second type counts while mistakes are reported") {
	LevelGame game;
	for (i32 reports : {1, 0}) {
		game.recorder.Clear();
		game.host.console.SetVariableInt("game_popup_inroomlist_error", reports);
		game.Start(LevelGame::Object("box", 1, "0 500 0", "entity_type trigger\nentity_type item"));
		CHECK(game.Present()[0]->m_dwType == u32(reports ? ET_ITEM : ET_TRIGGER));
		CHECK(game.recorder.Has(LogKind::Warning, "dublicated token 'entity_type' for object 'box' in room 'hall'") == bool(reports));
	}
}

TEST_CASE("groups know how many of their members live") {
	LevelGame game;
	game.Start();
	CEntity* first = game.em.Create(ET_DUMMY);
	CEntity* second = game.em.Create(ET_DUMMY);
	game.em.SetLogicGroupMember(500, first->dwNumber);
	game.em.SetLogicGroupMember(500, second->dwNumber);
	game.em.SetLogicGroupMember(500, second->dwNumber);
	CHECK(game.em.IsGroupAlive(500) == 3);
	second->m_fHealth = 0;
	CHECK(game.em.IsGroupAlive(500) == 1);
	CHECK(game.em.IsGroupAlive(501) == 0);
	CHECK(game.Printed("Group (magic = 501) does not exist. Can't check alive members"));

	// An entity in the place of a dead member isn't a member.
	game.em.ForgetLogicGroupMember(second->dwNumber);
	second->m_fHealth = 100;
	CHECK(game.em.IsGroupAlive(500) == 1);

	for (i32 magic = 0; magic < 32; magic++) {
		game.em.SetLogicGroupMember(magic, first->dwNumber);
	}
	CHECK(game.Count(LogKind::Error, "Out of logical rooms (32 used)") == 1);
	CHECK(game.em.IsGroupAlive(30) == 1);
}

TEST_CASE("the level's file gives its doors their sounds") {
	LevelGame game;
	game.Start("room yard\nvolume 50000 0 0  60000 5000 10000\n");
	CDoor* doors[3];
	for (i32 i = 0; i < 3; i++) {
		doors[i] = static_cast<CDoor*>(game.em.Create(ET_DOOR));
		doors[i]->SetName(i == 2 ? "gate" : "door", false);
		doors[i]->room = i == 1;
		game.em.LinkToRooms(doors[i]);
	}
	game.Write("levels/hall/doors_info", "door_sounds\n\"door\" \"creak\" \"\"\n\"door:yard\" \"\" \"bang\"\n"
	                                     "\"gate:garden\" \"creak\" \"bang\"\n");
	game.em.ReadDoorSounds();
	CHECK(doors[0]->m_nOpenSound == doors[1]->m_nOpenSound);
	CHECK(doors[0]->m_nOpenSound != -1);
	CHECK(doors[0]->m_nCloseSound == -1);
	CHECK(doors[1]->m_nCloseSound != -1);
	CHECK(doors[2]->m_nOpenSound == -1);
	CHECK(game.recorder.Has(LogKind::Warning, "Can't find room garden to process door sounds!"));

	// In a loaded game a door may have moved to another room.
	game.em.UnlinkFromRoomLists(doors[1]);
	doors[1]->room = 0;
	game.em.LinkToRooms(doors[1]);
	doors[1]->m_nCloseSound = -1;
	game.em.ReadDoorSounds();
	CHECK(doors[1]->m_nCloseSound == -1);
	game.em.ReadDoorSounds(true);
	CHECK(doors[1]->m_nCloseSound != -1);
}
