// Falling people of the sample game.
#pragma once

#include <doctest/doctest.h>

#include "game/ai/actor/actor.h"
#include "game/core/ai_timer.h"
#include "game/core/tagged_memory.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"
#include "tests/support/test_host.h"

struct RagdollGame {
	static constexpr QVec3 PLACE = {0, 10, 0};

	// Players come 30 metres away and look farther on.
	explicit RagdollGame(const std::string& itemsTable = "", const std::string& solids = "") {
		if (!itemsTable.empty()) {
			files.folder.Write("models/itemstable", itemsTable);
		}
		files.folder.Write("levels/field/field.map",
		                   "room field\nvolume -50000 -1000 -50000  50000 20000 50000\n"
		                   "box -50000 -1000 -50000  50000 0 50000 surface 3\n" +
		                       solids + "\nobject start 900\nat 30000 10 0  0 0 0\nproperties\n\tentity_type spawn_position\nend\n");
		for (const char* script : {"init", "field_obj", "field_snd", "main"}) {
			files.folder.Write(std::string("levels/field/lua/") + script + ".lua", "");
		}
		host.renders = false;
		REQUIRE(host.StartLevel("field") == "");
	}

	CActor* AddSoldier(const QVec3& at = PLACE) {
		CActor* soldier = static_cast<CActor*>(g_pEM->Create(ET_ACTOR));
		soldier->room = 0;
		soldier->SetOrigin(at);
		TShortString model;
		model.Set("models/mifs/characters/soldier.mif");
		soldier->RunInitServer(model);
		soldier->m_fHealth = 100;
		soldier->SetFlags(false, EF_NOT_COUNTED);
		g_pEM->LinkToRooms(soldier);
		soldier->PreUpdate();
		soldier->m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
		soldier->m_pShadow->CreatePhysic(soldier);
		soldier->m_pShadow->EnablePhysic();
		return soldier;
	}
	// For longer than a test lasts.
	static CRagdollPhysic* KnockDown(CActor* soldier) {
		REQUIRE(soldier->StartKnockDown());
		soldier->m_fShellShockStart = g_fAITime;
		soldier->m_fShellShockMinTime = 1000;
		return soldier->m_pRagdollForBackUp;
	}
	void Run(i32 milliseconds) {
		for (i32 left = milliseconds; left > 0; left -= 20) {
			host.frameMilliseconds = 20;
			host.RunFrame();
		}
	}

	SampleCopy files;
	TestGame game;
	Host& host = game.host;
};
