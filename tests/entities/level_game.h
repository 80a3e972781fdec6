// The game in a folder of its own, where a test writes its level.
#pragma once

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/support/test_host.h"

struct LevelGame : TestFolder, TestGame {
	CEntityManager& em = *g_pEM;

	// One room of 100 x 100 x 100 metres with the given lines behind it.
	void Start(const std::string& lines = "") {
		Write("levels/hall/hall.map", "room hall\nvolume -50000 0 -50000  50000 100000 50000\n" + lines);
		const std::string error = host.StartLevel("hall");
		REQUIRE(error == "");
	}
	// The text of a level object with these properties.
	static std::string Object(const char* name, i32 id, const char* place, const std::string& properties) {
		return std::string("object ") + name + " " + std::to_string(id) + "\nat " + place + "\nproperties\n" + properties + "\nend\n";
	}
	// The entities without those that the physics pools hold ready.
	std::vector<CEntity*> Present() const {
		std::vector<CEntity*> present;
		for (i32 index = em.GetFirstEntity(); index != -1; index = em.GetNextEntity(index)) {
			if (!(em.GetEntityAt(index)->m_dwType & (ET_PHYSICITEM | ET_PHYSICGRENADE | ET_PHYSICFETISH))) {
				present.push_back(em.GetEntityAt(index));
			}
		}
		return present;
	}
	i32 Count(LogKind kind, const char* words) const {
		i32 count = 0;
		for (const std::string& text : recorder.Texts(kind)) {
			count += text.find(words) != std::string::npos;
		}
		return count;
	}
};
