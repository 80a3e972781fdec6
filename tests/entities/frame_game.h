// Frames with entities that record what happens to them.
#pragma once

#include <string>
#include <vector>

#include "game/core/game_clock.h"
#include "game/creatures/player/player.h"
#include "host/world/world.h"
#include "tests/entities/entity_game.h"

// Stands for any type of entity.
class Probe : public CEntity {
public:
	explicit Probe(u32 type) { m_dwType = type; }
	~Probe() override {
		if (destroyed) {
			*destroyed = true;
		}
	}

	i32 Update() override {
		updates++;
		if (log) {
			log->push_back(dwNumber);
		}
		if (onUpdate) {
			onUpdate(*this);
		}
		ProcessQueue(false);
		return 1;
	}
	void FollowLink() override {
		if (follows) {
			follows->push_back(dwNumber);
		}
	}
	bool ProcessEvent(CEvent* event, bool keep) override {
		events.push_back(event->id);
		if (!keep) {
			event->Delete();
		}
		return true;
	}

	i32 updates = 0;
	std::vector<i32> events;
	std::vector<i32>* log = nullptr;
	std::vector<i32>* follows = nullptr;
	void (*onUpdate)(Probe&) = nullptr;
	bool* destroyed = nullptr;
};

struct FrameGame : TestFolder, EntityGame {
	// Rooms of ten metres, one beside the other along x, with doors from each to the next.
	explicit FrameGame(i32 rooms = 2, const std::string& further = "") {
		std::string level;
		for (i32 i = 0; i < rooms; i++) {
			const std::string left = std::to_string(i * 10000), right = std::to_string((i + 1) * 10000);
			level += "room r" + std::to_string(i) + "\nvolume " + left + " -5000 -5000  " + right + " 5000 5000\n";
		}
		for (i32 i = 1; i < rooms; i++) {
			level += "portal " + std::to_string(i) + " r" + std::to_string(i - 1) + " r" + std::to_string(i) + "  " +
			         std::to_string(i * 10000) + " 0 0\n";
		}
		Write("test.map", level + further);
		const std::string error = host.world->Load("test.map");
		REQUIRE(error == "");
		em.m_nRooms = rooms;
		em.m_nPortals = rooms - 1;
		em.m_pPortalCounters = std::make_unique<i32[]>(size_t(rooms));
		for (i32 i = 0; i < em.m_nPortals; i++) {
			em.ResetPortal(i, true);
		}
	}

	Probe* AddProbe(u32 type, i32 room = 0, u32 lists = 0, QVec3 at = {}) {
		Probe* probe = new Probe(type);
		probe->m_dwListMask = lists;
		Adopt(probe, room, at);
		return probe;
	}
	// Gives a new entity its place in the table and in the level; without a point in the room's middle.
	void Adopt(CEntity* entity, i32 room, QVec3 at = {}) {
		const i32 index = em.m_Entities.Take();
		em.m_Entities[index] = entity;
		entity->dwNumber = entity->dwSelfNumber = index;
		entity->m_nUID = EntityUid(em.m_nNextUID++);
		entity->m_nLocalClockBase = GetGameTime();
		entity->origin = at.x == 0 ? QVec3{f32(room) * 10000 + 5000, 0, 0} : at;
		entity->room = room;
		em.LinkToRooms(entity);
	}
	// The new body of a client, who sees through its eyes.
	CPlayer* Join(i32 client = 0, i32 room = 0) {
		CPlayer* player = static_cast<CPlayer*>(em.Create(ET_PLAYER));
		player->origin = {f32(room) * 10000 + 5000, 0, 0};
		player->room = room;
		player->nClient = client;
		em.LinkToRooms(player);
		em.m_pClients->Grow(client + 1);
		em.m_pClients->GetRecord(client).entity = player;
		em.m_pClients->SetInUse(client, true);
		return player;
	}
	void Frame(i32 milliseconds = 16) {
		Advance(milliseconds);
		g_pSysTimer->Update(0);
		em.Think();
	}
};
