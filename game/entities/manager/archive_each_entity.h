#pragma once

#include "engine/stream/media.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// A part of the save with something about each entity of these types: writes or compares the mark, and calls archive(entity).
// All of these types must be of class T.
template <class T = CEntity, class Archive>
void ArchiveEachEntity(CMedia& media, const char* mark, u32 types, Archive archive) {
	media.Mark(mark);
	for (CEntity* entity : g_pEM->m_Entities) {
		if (!media.failed && (entity->m_dwType & types)) {
			archive(static_cast<T&>(*entity));
		}
	}
}
