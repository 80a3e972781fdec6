// Soldiers in a wide room, with a brain written by the test.
#pragma once

#include <string>
#include <vector>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/entities/manager/entity_manager.h"
#include "host/world/text_lines.h"
#include "tests/support/test_host.h"
#include "tools/brain_writer.h"

struct SquadGame : SampleCopy, TestGame {
	struct Soldier {
		f32 x;
		const char* side = "nazi";
	};

	explicit SquadGame(const std::vector<Soldier>& soldiers, const std::string& brain = "", const char* solids = "") {
		std::string level = "room yard\nvolume -100000 0 -100000  100000 100000 100000\n" + std::string(solids);
		for (const Soldier& soldier : soldiers) {
			level += "object soldier" + std::to_string(actors.size()) + " " + std::to_string(actors.size() + 7) + "\nat " +
			         std::to_string(soldier.x) +
			         " 20 0\nproperties\nentity_type monster\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside " +
			         soldier.side + "\nmonstertype soldier\n}\nend\n";
			actors.push_back(nullptr);
		}
		folder.Write("levels/post/post.map", level);
		std::filesystem::copy_file("levels/sample/sample.nds", "levels/post/post.nds");
		if (!brain.empty()) {
			WriteTestBrain(brain);
		}
		REQUIRE(host.StartLevel("post") == "");
		size_t found = 0;
		for (CEntity* entity : g_pEM->m_Entities) {
			if (entity->m_dwType == ET_ACTOR) {
				actors[found++] = static_cast<CActor*>(entity);
			}
		}
		REQUIRE(found == soldiers.size());
		host.frameMilliseconds = 20;
	}
	~SquadGame() { host.frameMilliseconds = 16; }

	CTAIMaster& SquadOf(size_t actor) { return *actors[actor]->m_pMaster; }
	// Lets the first soldiers leave their squads and form a new one, which is awake.
	CTAIMaster& Unite(i32 count) {
		for (i32 i = 0; i < count; i++) {
			SquadOf(size_t(i)).ForgetActor(actors[size_t(i)]);
		}
		CTAIMaster* master = g_MasterPool.AllocMaster();
		REQUIRE(master);
		master->AddFriends(actors.data(), count, EAP_NAZI);
		g_pAIManager->RegisterMaster(master);
		return *master;
	}
	void RunFrames(i32 count) { host.RunFrames(count); }

	std::vector<CActor*> actors;

private:
	void WriteTestBrain(const std::string& text) {
		try {
			folder.Write("tai.brn", WriteBrain("test", text));
		} catch (const TextFault& fault) {
			FAIL(fault.message);
		}
	}
};
