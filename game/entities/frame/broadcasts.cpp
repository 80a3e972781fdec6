// Events to all entities of some types, and events that the host sends to a single entity.
#include "engine/game_import.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void CEntityManager::BroadcastEvent(EventPtr event, u32 typeMask) {
	if (!event) {
		return;
	}
	TBroadcastRing& ring = m_Broadcasts;
	const i32 next = (ring.tail + 1) % TBroadcastRing::CAPACITY;
	if (next == ring.head) {
		// The waiting events were promised earlier, so the new one is dropped.
		gm->Error(1, "Broadcast buffer overrun");
		return;
	}
	ring.entries[ring.tail] = {event.release(), m_nFrameCounter, typeMask};
	ring.tail = next;
}

void CEntityManager::ResetBroadcasts() {
	m_nFrameCounter = 0;
	m_Broadcasts = {};
}

void CEntityManager::PostEventToEntity(i32 index, CEvent* event) {
	EventPtr owned(event);
	if (CEntity* entity = GetEntityAt(index)) {
		entity->Post(std::move(owned));
	}
}
