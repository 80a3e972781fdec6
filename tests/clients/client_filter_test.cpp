#include <doctest/doctest.h>

#include "game/core/game_cvars.h"
#include "tests/entities/frame_game.h"

namespace {

struct FilterGame : FrameGame {
	using FrameGame::FrameGame;

	std::vector<i32> Ask(i32 client = 0, i32 max = MAX_ENTITIES) {
		states.assign(MAX_ENTITIES, {});
		const i32 count = em.GetClientEntityStates(client, states.data(), max);
		std::vector<i32> indices;
		for (i32 i = 0; i < count; i++) {
			indices.push_back(states[size_t(i)].dwNumber);
		}
		return indices;
	}
	bool Sends(const CEntity* entity) {
		const std::vector<i32> indices = Ask();
		return std::count(indices.begin(), indices.end(), entity->dwNumber);
	}
	void CloseDoor(i32 portal) {
		em.m_pPortalCounters[size_t(portal)] = 0;
		host.world->SetPortalState(portal, false);
	}

	std::vector<CEntityState> states;
};

} // namespace

TEST_CASE("a room that went out of sight counts once more") {
	FilterGame game(2);
	CPlayer* player = game.Join();
	Probe* near = game.AddProbe(ET_CUSTOM, 0);
	Probe* far = game.AddProbe(ET_CUSTOM, 1);
	game.Frame();
	const std::vector<i32> all = {player->dwNumber, near->dwNumber, far->dwNumber}, here = {player->dwNumber, near->dwNumber};
	CHECK(game.Ask() == all);
	CHECK(game.em.m_pClients->GetRecord(0).roomsVisited == 2);
	game.CloseDoor(0);
	CHECK(game.Ask() == all);
	CHECK(game.em.m_pClients->GetRecord(0).entitiesSent == 3);
	CHECK(game.Ask() == here);
	CHECK(game.Ask(0, 1) == std::vector<i32>{player->dwNumber});
	CHECK(game.Ask(1).empty());
	CHECK(game.Ask(-1).empty());

	player->m_nCameraEntity = TEntityRef::At(4000); // what he saw through is gone
	CHECK(game.Ask() == here);
	player->room = -1;
	CHECK(game.Ask() == here); // the rooms seen last
	CHECK(game.Ask().empty());
}

TEST_CASE("which entities are sent from the camera's room, and from others") {
	FilterGame game(2);
	game.CloseDoor(0);
	game.Join();
	Probe* plain = game.AddProbe(ET_CUSTOM, 0);
	Probe* seen = game.AddProbe(ET_CUSTOM, 1);
	Probe* always = game.AddProbe(ET_ACTOR, 1);
	game.Frame();
	CHECK(game.Sends(plain));
	CHECK(!game.Sends(seen));

	game.em.m_Rooms[0].AddViewLink(seen, RVL_VIEWED_FROM);
	game.em.AddAlwaysSentEntity(always);
	CHECK(game.Sends(seen));
	CHECK(game.Sends(always));
	game.Frame();
	CHECK(!game.Sends(always));

	for (u32 flag : {EF_HIDDEN, EF_NO_CLIENT}) {
		plain->dwFlags |= flag;
		CHECK(!game.Sends(plain));
		plain->dwFlags &= ~flag;
	}
	plain->StampDeleteTime();
	CHECK(!game.Sends(plain));

	for (i32 i = 0; i < 128; i++) {
		game.em.AddAlwaysSentEntity(always);
	}
	CHECK(!game.Printed("Max count"));
	game.em.AddAlwaysSentEntity(always);
	CHECK(game.recorder.Has(LogKind::Print, "Max count for 'always sent entities' reached"));
	CHECK(game.em.m_nAlwaysSentEnd - game.em.m_nAlwaysSentStart == 128);
}

TEST_CASE("small physics objects far from the camera are left out") {
	FilterGame game(5);
	CPlayer* player = game.Join();
	const struct {
		u32 type;
		f32 side; // of a cube
		f32 distance;
		i32 room;
		bool sent;
	} cases[] = {
		{ET_COMPOSITEPHYSIC, 288, 20001, 2, false}, // its diagonal is 498.8
		{ET_COMPOSITEPHYSIC, 289, 20001, 2, true},  {ET_COMPOSITEPHYSIC, 100, 20000, 2, true}, {ET_SIMPLEPHYSIC, 100, 20001, 2, false},
		{ET_SIMPLEPHYSIC, 100, 20001, 0, true},     {ET_CUSTOM, 100, 20001, 2, true},
	};
	for (const auto& c : cases) {
		CAPTURE(c.side);
		CAPTURE(c.type);
		Probe* probe = game.AddProbe(c.type, c.room, 0, player->origin + QVec3{c.distance, 0, 0});
		probe->localBox = {{0, 0, 0}, {c.side, c.side, c.side}};
		CHECK(game.Sends(probe) == c.sent);
	}
}

TEST_CASE("only the copies tell whose eyes and whose team they are") {
	for (bool multiplayer : {false, true}) {
		CAPTURE(multiplayer);
		FilterGame game(1);
		g_gamemode.Record()->SetInt(multiplayer ? 2 : 0);
		CPlayer* player = game.Join(0);
		CPlayer* mate = game.Join(5);
		CPlayer* foe = game.Join(2);
		Probe* camera = game.AddProbe(ET_DUMMY);
		player->m_nTeam = mate->m_nTeam = 1;
		foe->m_nTeam = 2;
		player->m_nCameraEntity = camera->GetRef();
		player->m_nSpectatorTarget = foe->GetRef();
		game.Frame();

		CHECK(game.Ask().size() == 4);
		const u32 own = EF_OWN_VIEW, shown = EF_TEAMMATE | EF_OWN_VIEW;
		const u32 team = multiplayer * EF_TEAMMATE;
		CHECK((game.states[0].dwFlags & shown) == (team | !multiplayer * own));
		CHECK((game.states[1].dwFlags & shown) == team);
		CHECK((game.states[2].dwFlags & shown) == own);
		CHECK((game.states[3].dwFlags & shown) == own);
		CHECK((player->dwFlags & shown) == 0);
		CHECK(game.Ask(5).size() == 4); // a number that the entities made no room for
		player->m_nTeam = mate->m_nTeam = 0;
		game.Ask();
		CHECK((game.states[1].dwFlags & shown) == 0);
	}
}
