// Finds a single entity by its name, id or other marks.
#include <cstring>

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/manager/entity_names.h"
#include "game/objects/doors/door.h"

// The first entity of the table that passes the test, or null.
template <class Test>
static CEntity* FindFirst(const CEntityManager& em, Test test) {
	for (CEntity* entity : em.m_Entities) {
		if (test(entity)) {
			return entity;
		}
	}
	return nullptr;
}

static i32 FindClientEntity(CEntityManager& em, const char* number) {
	if (*number == '\0') {
		gm->Printf("CEntityManager::FindEntityByName : incorrect client name");
		return NO_ENTITY;
	}
	const i32 client = *number >= '0' && *number <= '9' ? ParseInt(number) : 0;
	const TClientRecord* record = em.m_pClients->Find(client);
	if (!record) {
		if (g_developer) {
			gm->Printf("CEntityManager::FindEntityByName : client%d doesn't exist", client);
		}
		return NO_ENTITY;
	}
	return record->entity ? record->entity->dwNumber : NO_ENTITY;
}

i32 CEntityManager::FindEntityIndexByName(const char* name) {
	if (!name) {
		return NO_ENTITY;
	}
	static constexpr char CLIENT[] = "$client";
	static constexpr size_t CLIENT_LENGTH = sizeof CLIENT - 1;
	const char* word = StripSpaces(name);
	if (!std::strncmp(word, CLIENT, CLIENT_LENGTH)) {
		return FindClientEntity(*this, word + CLIENT_LENGTH);
	}
	// A body keeps the name of the dead, and what is removed still exists for a second. A script may already have made another one
	// of that name. A player may have called himself like a door of the level, which must still open.
	enum : i32 { NOBODY, REMOVED, DEAD, PLAYER, OTHER };
	const CEntity* found = nullptr;
	i32 rank = NOBODY;
	g_EntityNames.Walk(name, [&](i32 index) {
		CEntity* e = GetEntityAt(index);
		if (!e || std::strcmp(e->GetPrintName(), name) != 0) {
			return true;
		}
		const i32 own = e->m_dwState & ESB_DELETED ? REMOVED : e->IsDying() ? DEAD : e->m_dwType == ET_PLAYER ? PLAYER : OTHER;
		if (own > rank) {
			found = e;
			rank = own;
		}
		return rank != OTHER;
	});
	return found ? found->dwNumber : NO_ENTITY;
}

bool CEntityManager::FindEntityByNameCmd(const char* name) {
	m_nSelectedEntity = FindEntityIndexByName(name);
	return m_nSelectedEntity != NO_ENTITY;
}

CEntity* CEntityManager::FindEntityByUID(EntityUid uid) {
	return FindFirst(*this, [uid](const CEntity* entity) { return entity->m_nUID == uid; });
}

bool CEntityManager::IsValidEntityPointer(const CEntity* entity) const {
	return entity && FindFirst(*this, [entity](const CEntity* other) { return other == entity; });
}

CEntity* CEntityManager::GetLocalPlayer() {
	const TClientRecord* client = m_pClients->Find(0);
	return client ? client->entity : nullptr;
}

CEntity* CEntityManager::FindEntityByModelId(i32 model) {
	return FindFirst(*this, [model](CEntity* entity) { return entity->GetModelId() == model; });
}

CEntity* CEntityManager::FindDoorByPortal(i32 portal) {
	return FindFirst(
		*this, [portal](CEntity* entity) { return entity->m_dwType == ET_DOOR && static_cast<CDoor*>(entity)->m_aPortals[0] == portal; });
}
