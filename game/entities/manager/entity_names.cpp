#include "game/entities/manager/entity_names.h"

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

CEntityNames g_EntityNames;

i32 CEntityNames::Hash(const char* text) {
	u32 hash = 0;
	for (; *text; text++) {
		hash = hash * 31 + u8(*text);
	}
	return i32(hash);
}

void CEntityNames::Renew(const CEntity& entity) {
	// The ragdoll of a creature has its number, but no place of its own.
	if (g_pEM && g_pEM->GetEntityAt(entity.dwNumber) == &entity) {
		m_Hashes[entity.dwNumber / 4][entity.dwNumber % 4] = Hash(entity.GetPrintName());
	}
}
