// Finds the placeholders that the entity editor works on. It ignores all other entities.
#pragma once

#include "game/editors/entities/fake_object.h"
#include "game/entities/manager/entity_manager.h"

// Null for any other entity, and for placeholders that are marked as deleted.
inline CFakeObject* GetEditedObject(CEntity* entity) {
	const bool isEdited =
		entity && entity->m_dwType == ET_FAKE_TYPE && (entity->m_dwState & (ESB_FROM_SCRIPT | ESB_DELETED)) == ESB_FROM_SCRIPT;
	return isEdited ? static_cast<CFakeObject*>(entity) : nullptr;
}

// Calls the action with each of them, in the order of the entity table.
template <class Action>
void ForEachEditedObject(Action action) {
	for (i32 index = g_pEM->GetFirstEntity(); index != -1; index = g_pEM->GetNextEntity(index)) {
		if (CFakeObject* object = GetEditedObject(g_pEM->GetEntityAt(index))) {
			action(*object);
		}
	}
}
