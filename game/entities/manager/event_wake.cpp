#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// Here because the event targets themselves know nothing of entities.
void CEvtTarget::Wake() {
	if (CEntity* entity = g_pEM ? g_pEM->GetEntityAt(GetEntityIndex()) : nullptr) {
		g_pEM->WakeEntity(entity, 0);
	}
}
