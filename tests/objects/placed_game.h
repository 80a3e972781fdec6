// A level of two rooms with a portal between them, where a test puts doors, triggers and the like.
#pragma once

#include <doctest/doctest.h>

#include "game/core/game_clock.h"
#include "game/creatures/player/player.h"
#include "tests/entities/level_game.h"

struct PlacedGame : LevelGame {
	CEntity* player = nullptr;

	// The scripts' texts, and the objects of the level. A player is there from the start.
	explicit PlacedGame(const std::string& objects, const std::string& scripts = "") {
		gm->pConsole->SetVariableInt("lua_script_log", 1);
		Write("levels/hall/lua/main.lua", scripts + "\nfunction count() end\n");
		Start("room yard\nvolume 50000 0 -50000  150000 100000 50000\nportal 1 hall yard  50000 1000 0\n"
		      "object start 90\nat 0 100 -40000\nproperties\n\tentity_type spawn_position\nend\n" +
		      objects);
		REQUIRE(host.ConnectClient(0, "Ann") == "");
		Frame();
		player = em.GetLocalPlayer();
		REQUIRE(player);
	}
	void Frame(i32 milliseconds = 1) {
		host.frameMilliseconds = milliseconds;
		host.RunFrames(1);
		host.frameMilliseconds = 16;
	}
	void Run(i32 milliseconds, i32 frame = 20) {
		for (i32 time = 0; time < milliseconds; time += frame) {
			Frame(frame);
		}
	}
	template <class Entity>
	Entity* Find(const char* name) {
		Entity* entity = static_cast<Entity*>(em.FindEntityByName(name));
		REQUIRE(entity);
		return entity;
	}
	// A creature far away from everything. The test lets it enter and leave.
	CEntity* AddMover(u32 type = ET_ACTOR) {
		CEntity* mover = em.Create(type);
		REQUIRE(mover);
		mover->origin = {0, 0, 40000};
		mover->room = 0;
		em.LinkToRooms(mover);
		if (CMonster* creature = mover->GetMonster()) {
			creature->m_SpawnBox = *creature->GetWorldBox(); // he has been there before
		}
		return mover;
	}
	template <class... Values>
	static void Tell(CEntity* entity, EventId id, Values... values) {
		EventPtr event = NewEvent(id);
		(Add(event->args, values), ...);
		CHECK(entity->Send(std::move(event)));
	}
	// What scripts have printed since the last call.
	i32 TakePrinted(const char* words) {
		const i32 count = Count(LogKind::Print, words);
		recorder.Clear();
		return count;
	}

private:
	static void Add(CVarsContainer& args, i32 value) { args.AddInt(value); }
	static void Add(CVarsContainer& args, f32 value) { args.AddFloat(value); }
	static void Add(CVarsContainer& args, const char* value) { args.AddString(value); }
	static void Add(CVarsContainer& args, const QVec3& value) { args.AddVector(value); }
};
