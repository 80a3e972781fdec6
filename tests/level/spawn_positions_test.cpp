#include <doctest/doctest.h>

#include "game/creatures/player/player.h"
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

static CEntity* AddPlayer(LevelGame& game, f32 x) {
	CEntity* player = game.em.Create(ET_PLAYER);
	player->dwFlags |= EF_NO_MODEL_BOX;
	player->room = 0;
	player->SetOrigin({x, 5000, 0});
	game.em.LinkToRooms(player);
	return player;
}

TEST_CASE("a returning player gets the farthest free position") {
	LevelGame game;
	game.Start(Places({-10000, 0, 10000, 20000}));
	CEntity* player = AddPlayer(game, 0);
	CHECK(game.em.PickSpawnPosition(player) == 3);
	AddPlayer(game, 20000);
	// Of two positions at the same distance the first is chosen.
	CHECK(game.em.PickSpawnPosition(player) == 0);
	AddPlayer(game, -10000);
	AddPlayer(game, 10000);
	CHECK(game.em.PickSpawnPosition(player) == 1);
	AddPlayer(game, 0);
	CHECK(game.em.PickSpawnPosition(player) == 3);
	CHECK(game.em.ChooseSpawnPosition(player, {}, SPF_NO_TEAM0) == 3);
}

TEST_CASE("the last position is never drawn") {
	LevelGame game;
	game.Start(Places({1, 2, 3}));
	for (i32 i = 0; i < 50; i++) {
		QVec3 origin;
		CHECK(game.em.GetRandomSpawnOrigin(origin).x < 3);
	}
}

// Notes the damage that it takes.
struct Victim : CPlayer {
	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id == ET_InflictDamage) {
			damage = event->args;
		}
		return false;
	}
	CVarsContainer damage;
};

TEST_CASE("a creature at the only position dies when another one appears there") {
	LevelGame game;
	game.Start(Places({3000}));
	CEntity* former = AddPlayer(game, 3000);
	Victim* victim = new Victim;
	victim->dwNumber = former->dwNumber;
	victim->dwFlags |= EF_NO_MODEL_BOX;
	game.em.UnlinkFromRoomLists(former);
	CHECK(game.em.ReplaceEntity(former->dwNumber, victim) == former);
	victim->origin = former->origin;
	victim->room = 0;
	game.em.LinkToRooms(victim);
	delete former;

	CEntity* player = AddPlayer(game, 0);
	game.recorder.Clear();
	game.em.SpawnMonster(player);
	CHECK(player->origin.x == 3000);
	CHECK(victim->damage.GetInt(0) == NO_ENTITY);
	CHECK(victim->damage.GetInt(1) == player->dwNumber);
	CHECK(victim->damage.GetFloat(2) == -1);
	CHECK(victim->damage.GetInt(3) == 0x20000008);
	CHECK(victim->damage.count == 7);

	std::vector<i32> effects;
	for (const SentMessage& message : game.recorder.messages) {
		if (message.values[0] == 2 && message.values[1] == player->dwNumber) {
			effects.push_back(message.values[2]);
		}
	}
	CHECK(effects == std::vector<i32>{71, 70, 19});

	victim->damage = {};
	player->m_dwState |= ESB_SPECTATOR;
	game.em.SpawnMonster(player);
	CHECK(victim->damage.count == 0);
}
