// A designer who edits the objects of a level with two rooms.
#pragma once

#include "engine/math/box.h"
#include "game/editors/entities/entity_editor.h"
#include "game/editors/entities/fake_object.h"
#include "tests/console/asking.h"
#include "tests/objects/placed_game.h"

struct EditingGame : Asking<PlacedGame> {
	explicit EditingGame(const std::string& objectScript = "") : Asking("") {
		if (!objectScript.empty()) {
			Write("levels/hall/lua/hall_obj.lua", objectScript);
			Restart();
		}
		Ask("startdebug");
	}
	void Restart() {
		const std::string error = host.StartLevel("hall");
		REQUIRE(error == "");
		Frame();
		player = em.GetLocalPlayer();
		REQUIRE(player);
	}
	std::string Ask(const std::string& line) { return Asking::Ask(-1, line); }
	void Begin() {
		REQUIRE(Ask("begineditentities") == "");
		REQUIRE(g_pEntityEditor);
	}
	void StandAt(const QVec3& place) { player->PutAt(place, {}, player->localBox); }
	// Adds an object at the player's place, 200 above it, and makes it the current one.
	CFakeObject& Add(const std::string& what, const char* name) {
		std::set<i32> before;
		for (CEntity* entity : Present()) {
			before.insert(entity->dwNumber);
		}
		Ask("addentity " + what);
		CFakeObject* added = nullptr;
		for (CEntity* entity : Present()) {
			added = before.count(entity->dwNumber) ? added : static_cast<CFakeObject*>(entity);
		}
		REQUIRE(added);
		REQUIRE(added->m_dwType == ET_FAKE_TYPE);
		added->SetName(name, false);
		Ask("selectentitybyname " + std::string(name));
		return *added;
	}
	std::vector<CFakeObject*> Objects() const {
		std::vector<CFakeObject*> objects;
		for (CEntity* entity : Present()) {
			if (entity->m_dwType == ET_FAKE_TYPE && !(entity->m_dwState & ESB_DELETED)) {
				objects.push_back(static_cast<CFakeObject*>(entity));
			}
		}
		return objects;
	}
	i64 CountKind(u32 type) const {
		const std::vector<CEntity*> present = Present();
		return std::count_if(present.begin(), present.end(), [type](const CEntity* entity) { return entity->m_dwType == type; });
	}
	bool HasDrawn(DrawnShape::Kind kind, const char* words) const {
		return std::any_of(recorder.drawn.begin(), recorder.drawn.end(), [&](const DrawnShape& shape) {
			return shape.kind == kind && DescribeShape(shape).find(words) != std::string::npos;
		});
	}
};
