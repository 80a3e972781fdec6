// Wakes the entity to which an event is sent. This is here because event targets themselves know nothing about entities.
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void CEvtTarget::Wake() {
	if (CEntity* entity = g_pEM ? g_pEM->GetEntityAt(GetEntityIndex()) : nullptr) {
		g_pEM->WakeEntity(entity, 0);
	}
}
