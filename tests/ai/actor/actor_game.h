// Soldiers in a level of their own, with the AI and the navigation graph of the sample game.
#pragma once

#include <string>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/core/events/event_names.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/support/test_host.h"

struct ActorGame : SampleCopy, TestGame {
	// The lines belong to the object "guard" in a wide room.
	explicit ActorGame(const std::string& properties = "", const std::string& settings = "side nazi\nmonstertype soldier",
	                   const std::string& solids = "", const std::string& model = "characters/soldier") {
		folder.Write("levels/post/post.map", "room yard\nvolume -100000 -1000 -100000  100000 100000 100000\n"
		                                     "box -100000 -500 -100000  100000 0 100000\n" +
		                                         solids +
		                                         "object guard 7\nat 0 20 0\nproperties\nentity_type monster\n"
		                                         "model 'models/mifs/" +
		                                         model + ".mif'\n" + properties + "\ninitserver\n{\n" + settings + "\n}\nend\n");
		std::filesystem::copy_file("levels/sample/sample.nds", "levels/post/post.nds");
		REQUIRE(host.StartLevel("post") == "");
		for (CEntity* entity : g_pEM->m_Entities) {
			if (entity->m_dwType == ET_ACTOR) {
				actor = static_cast<CActor*>(entity);
			}
		}
		REQUIRE(actor);
	}

	// Sends a settings line, as its model would.
	void Set(const char* line) { actor->Send(NewEventFromLine(line)); }
	// How often the console has printed these words.
	i32 Count(const char* words) const {
		i32 count = 0;
		for (const std::string& line : Split(Lines())) {
			count += line.find(words) != std::string::npos;
		}
		return count;
	}

	CActor* actor = nullptr;

private:
	static std::vector<std::string> Split(const std::string& lines) {
		std::vector<std::string> result;
		for (size_t at = 0; at < lines.size();) {
			const size_t end = std::min(lines.find('\n', at), lines.size());
			result.push_back(lines.substr(at, end - at));
			at = end + 1;
		}
		return result;
	}
};
