// The game with entities that a test places.
#pragma once

#include "engine/math/box.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/support/test_host.h"

struct EntityGame : TestGame {
	CEntityManager& em = *g_pEM;

	// An entity that reaches half a metre in all directions, linked to its room.
	CEntity* Add(u32 type, const QVec3& at = {}, i32 room = 0) {
		CEntity* entity = em.Create(type);
		REQUIRE(entity);
		Place(*entity, at, room);
		return entity;
	}
	void Place(CEntity& entity, const QVec3& at, i32 room) {
		entity.origin = at;
		entity.room = room;
		entity.m_WorldBox = {at - QVec3{500, 500, 500}, at + QVec3{500, 500, 500}};
		entity.m_dwState |= ESB_WORLD_BOX_VALID;
		em.LinkToRooms(&entity);
	}
	// Takes an entity out of the world at once.
	void Remove(i32 index) { em.Destroy(em.GetEntityAt(index)); }
	std::vector<i32> Walk() {
		std::vector<i32> indices;
		for (i32 index = em.GetFirstEntity(); index != -1; index = em.GetNextEntity(index)) {
			indices.push_back(index);
		}
		return indices;
	}
};
