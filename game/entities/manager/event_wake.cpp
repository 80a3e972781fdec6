#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// This is here because event targets themselves know nothing about entities.
void CEvtTarget::Wake() {
	if (CEntity* entity = g_pEM ? g_pEM->GetEntityAt(GetEntityIndex()) : nullptr) {
		g_pEM->WakeEntity(entity, 0);
	}
}
