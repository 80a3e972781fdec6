#include "game/objects/entity_indices.h"

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

bool IsPlayerOrCrewed(i32 index) {
	const CEntity* entity = g_pEM->GetEntityAt(index);
	return entity && (entity->m_dwType == ET_PLAYER || (entity->m_dwType == ET_TECHNICS && entity->m_dwState & ESB_CREWED));
}
