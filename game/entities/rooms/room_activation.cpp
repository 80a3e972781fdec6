// Chooses the rooms that matter to the AI in a frame: those of its actors, and all that are joined to them by open portals.
#include "engine/game_import.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"

void CEntityManager::ActivateRoom(i32 room) {
	m_Rooms[room].m_dwFlags |= RF_ACTIVE;
	for (i32 other = 0; other < m_nRooms; other++) {
		if (m_Rooms[other].m_dwFlags & RF_ACTIVE) {
			continue;
		}
		const i32 portal = gm->pWorld->GetPortalBetween(room, other);
		if (portal != -1 && gm->pWorld->IsPortalOpen(portal)) {
			ActivateRoom(other);
		}
	}
}

void CEntityManager::UpdateRoomActivation() {
	for (i32 i = 0; i < m_nRooms; i++) {
		m_Rooms[i].m_dwFlags &= ~RF_ACTIVE;
	}
	if (g_pAIManager) {
		for (i32 i : g_pAIManager->m_Monsters) {
			const i32 room = g_pAIManager->m_Monsters[i]->GetRoomNumber();
			if (room >= 0 && room < m_nRooms && !(m_Rooms[room].m_dwFlags & RF_ACTIVE)) {
				ActivateRoom(room);
			}
		}
	}
}

void CEntityManager::UpdateRooms() {
	UpdateRoomActivation();
	for (i32 i = 0; i < m_nRooms; i++) {
		m_Rooms[i].Update();
	}
}
