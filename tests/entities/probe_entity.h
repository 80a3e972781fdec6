// An entity whose class a test decides on, with a small level and a model from a file around it.
#pragma once

#include <functional>

#include "engine/model.h"
#include "engine/resources.h"
#include "game/core/game_clock.h"
#include "host/world/world.h"
#include "tests/entities/entity_game.h"

// Notes its events, and moves as it is told.
class CProbe : public CEntity {
public:
	struct Seen {
		i32 id;
		i32 source;
		std::string words;
		bool operator==(const Seen&) const = default;
	};

	explicit CProbe(u32 type) { m_dwType = type; }

	bool ProcessEvent(CEvent* event, bool keep) override {
		std::string words;
		for (i32 i = 0; i < event->args.count; i++) {
			words += (i ? " " : "") + std::string(event->args.GetString(i));
		}
		events.push_back({event->id, event->source, words});
		return false;
	}
	i32 Update() override {
		updates++;
		const i32 result = CEntity::Update();
		AdvanceModel();
		return result;
	}
	bool Move() override {
		origin += way;
		return moves;
	}
	void PostMove() override { postMoves++; }
	void OnTouch(CEntity*) override { met += "touch "; }
	void OnEnter(CEntity*) override { met += "enter "; }
	void OnLeave(CEntity*) override { met += "leave "; }
	bool TryPickUp(CEntity*, bool) override {
		met += "pick ";
		return false;
	}

	std::vector<Seen> events;
	std::string met;
	QVec3 way;
	bool moves = true;
	i32 updates = 0, postMoves = 0;
};

struct ProbeGame {
	TestFolder folder;
	EntityGame game;
	CEntityManager& em = game.em;

	// Two rooms side by side, with a basin of water in the second.
	ProbeGame() {
		folder.Write("test.map",
		             "room hall\nvolume 0 0 0  10000 4000 10000\n"
		             "room yard\nvolume 10000 0 0  20000 4000 10000\n"
		             "portal 1 hall yard  10000 1000 5000\n"
		             "box 0 -500 0  20000 0 10000 surface 1\n"
		             "box 4000 0 8000  5000 4000 10000 surface 1\n"
		             "object basin 70\nat 15000 500 5000\nbounds -1000 -500 -1000  1000 500 1000\nwater\n"
		             "object carrier 80\nat 2000 0 2000\nbounds -100 -100 -100  100 100 100\n"
		             "animation ride frames 10 rate 10\nserver 3 playsound 1 waves/creak.wav\nclient 4 loopsound waves/hum.wav\n"
		             "server 5 loopsound none\n"
		             "object lamp 81\nat 2000 500 2000\nbounds -10 -10 -10  10 10 10\nparent 80\n");
		folder.Write("models/probe.mif", "bounds -100 0 -100  100 1000 100\n"
		                                 "bone root -  0 100 0\n"
		                                 "bone arm root  0 500 0\n"
		                                 "tag hand arm  300 0 0\n"
		                                 "tag itemslot3 arm  0 0 0 item 'lamp'\n"
		                                 "animation default\n"
		                                 "animation walk frames 11 rate 10\nserver 5 playsound 1 boom\n"
		                                 "animation run frames 10 rate 10 loop\nserver 5 playsound 1 step\n"
		                                 "animation bow frames 2 rate 1\nkey 0 arm 0 90 0\n");
		folder.Write("models/stick.mif", "bone only -  0 0 0\n");
		REQUIRE(game.host.world->Load("test.map") == "");
	}
	~ProbeGame() {
		FlushEntities();
		game.host.world->Clear();
	}

	CProbe* Add(u32 type, const QVec3& at = {}, i32 room = 0) {
		const i32 index = em.m_Entities.Take();
		CProbe* probe = new CProbe(type);
		em.m_Entities[index] = probe;
		probe->dwNumber = probe->dwSelfNumber = index;
		probe->m_nUID = EntityUid(1000 + index);
		probe->SetOrigin(at);
		probe->room = room;
		em.LinkToRooms(probe);
		return probe;
	}
	void SetModel(CEntity& entity, const char* name) {
		ResName file;
		file.Set(name);
		entity.ReleaseModel();
		entity.nModel = gm->pCM->RegisterModel(&file);
		entity.m_pModel = gm->pWorld->GetModel(entity.nModel);
		REQUIRE(entity.m_pModel);
	}
	void Start(CEntity& entity, const char* animation, i32 channel = 0) {
		entity.UpdateAnimStates(true);
		entity.ClaimModel();
		REQUIRE(entity.m_pModel->StartAnimation(animation, channel));
	}
	// The clock never stands still at an update.
	void Advance(i32 milliseconds) {
		if (milliseconds > 0) {
			game.Advance(milliseconds);
			g_pSysTimer->Update(0);
		}
	}
	// Frames in which all entities run.
	void Run(i32 frames, i32 milliseconds = 100) {
		for (i32 i = 0; i < frames; i++) {
			Advance(milliseconds);
			em.Think();
		}
	}
};
