// Puts entities into the running level.
#include <utility>

#include "engine/game_import.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/manager/entity_names.h"

CEntity* CEntityManager::ReplaceEntity(i32 index, CEntity* entity) {
	CEntity* old = GetEntityAt(index);
	if (!old || old == entity) {
		return old;
	}
	if (old->m_dwState & ESB_IN_VIEW_LIST) {
		for (CRoom& room : m_Rooms) {
			for (i32 list : {RVL_VIEWED_FROM, RVL_LOCATED_IN}) {
				if (room.RemoveViewLink(old, list)) {
					room.AddViewLink(entity, list);
				}
			}
		}
	}
	m_Entities[index] = entity;
	entity->m_nWakeRecord = std::exchange(old->m_nWakeRecord, -1);
	entity->m_nUID = old->m_nUID;
	g_EntityNames.Renew(*entity);
	return old;
}

CEntity* CEntityManager::SpawnEntityAt(u32 type, CEntity* spawner, const QVec3* origin) {
	CEntity* entity = Create(type);
	if (!entity) {
		return nullptr;
	}
	if (spawner) {
		entity->room = spawner->room;
		entity->SetOrigin(spawner->origin);
	} else {
		gm->Printf("Warning: no spawner specified, linking entity to the first room");
		entity->room = 0;
	}
	if (origin) {
		entity->SetOrigin(*origin);
	}
	LinkToRooms(entity);
	return entity;
}
