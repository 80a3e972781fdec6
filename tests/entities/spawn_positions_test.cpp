#include <doctest/doctest.h>

#include "game/world/dummy.h"
#include "tests/entities/level_game.h"

// Spawn positions at these places on the x axis.
static std::string Places(std::initializer_list<i32> places) {
	std::string lines;
	i32 id = 1;
	for (i32 x : places) {
		lines += LevelGame::Object("start", id++, (std::to_string(x) + " 5000 0").c_str(), "entity_type spawn_position");
	}
	return lines;
}

static CEntity* AddActor(LevelGame& game, f32 x) {
	CEntity* actor = game.em.Create(ET_ACTOR);
	actor->room = 0;
	actor->SetOrigin({x, 5000, 0});
	game.em.LinkToRooms(actor);
	return actor;
}

TEST_CASE("who returns gets the farthest free position") {
	LevelGame game;
	game.Start(Places({-10000, 0, 10000, 20000}));
	CEntity* actor = AddActor(game, 0);
	CHECK(game.em.PickSpawnPosition(actor) == 3);
	AddActor(game, 20000);
	// Of two at the same distance the first.
	CHECK(game.em.PickSpawnPosition(actor) == 0);
	AddActor(game, -10000);
	AddActor(game, 10000);
	CHECK(game.em.PickSpawnPosition(actor) == 1);
	AddActor(game, 0);
	CHECK(game.em.PickSpawnPosition(actor) == 3);
	CHECK(game.em.ChooseSpawnPosition(actor, {}, SPF_NO_TEAM0) == 3);
}

TEST_CASE("the last position is never drawn") {
	LevelGame game;
	game.Start(Places({1, 2, 3}));
	for (i32 i = 0; i < 50; i++) {
		QVec3 origin;
		CHECK(game.em.GetRandomSpawnOrigin(origin).x < 3);
	}
}

TEST_CASE("whoever stands at the only position dies") {
	LevelGame game;
	game.Start(Places({3000}));
	CEntity* victim = AddActor(game, 3000);
	CEntity* actor = AddActor(game, 0);
	victim->m_fHealth = 100;
	game.recorder.Clear();
	game.em.SpawnMonster(actor);
	CHECK(actor->origin.x == 3000);
	std::vector<i32> effects;
	for (const SentMessage& message : game.recorder.messages) {
		if (message.values[0] == 2 && message.values[1] == actor->dwNumber) {
			effects.push_back(message.values[2]);
		}
	}
	CHECK(effects == std::vector<i32>{71, 70, 19});
}
