// Answers the host's questions about entities.
#include <algorithm>

#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/text.h"
#include "game/core/attach_slots.h"
#include "game/core/game_cvars.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

i32 CEntityManager::GetNextEntity(i32 index) {
	if (m_Entities.IsUsed(index)) {
		return m_Entities.GetNext(index);
	}
	// The entity has been removed since the host last asked.
	if (index >= m_Entities.GetCapacity()) {
		return -1;
	}
	for (index = std::max(index, -1) + 1; index < m_Entities.GetCapacity(); index++) {
		if (m_Entities.IsUsed(index)) {
			return index;
		}
	}
	return -1;
}

CEntityState* CEntityManager::GetEntityState(i32 index) {
	return GetEntityAt(index);
}

i32 CEntityManager::GetEntityExtraData(i32 index, void** data, bool full) {
	CEntity* entity = GetEntityAt(index);
	return entity && (entity->dwFlags & EF_EXTRA_CLIENT_DATA) ? entity->GetExtraClientData(data, full) : 0;
}

void CEntityManager::GetPlayerState(i32 client, PlayerStateRecord* out) {
	const TClientRecord* record = m_pClients->Find(client);
	if (!record || !record->entity) {
		gm->Printf("GetPlayerState for non-existing client %d", client);
		return;
	}
	record->entity->FillPlayerState(out);
	out->lastCommandWord = record->lastCommandWord;
}

bool CEntityManager::IsTypeFiltered(i32 index) {
	const CEntity* entity = GetEntityAt(index);
	return entity && (entity->m_dwType & u32(game_debugentitiesfilter.Int()));
}

i32 CEntityManager::GetClientEntity(i32 client) {
	const TClientRecord* record = m_pClients->Find(client);
	return record && record->entity ? record->entity->GetCameraEntity() : NO_ENTITY;
}

bool CEntityManager::GetEntityClientNumber(i32 index, i32* out) {
	*out = NO_CLIENT;
	const CEntity* entity = GetEntityAt(index);
	const TClientRecord* record = entity ? entity->m_pClientRecord : nullptr;
	if (!record || record->entityIndex != index) {
		return false;
	}
	*out = record->clientNumber;
	return m_pClients->Find(record->clientNumber) == record;
}

bool CEntityManager::IsEntityRemoved(i32 index) {
	const CEntity* entity = GetEntityAt(index);
	return !entity || entity->m_dwDeleteTime != NEVER;
}

static constexpr NamedValue TAG_SLOTS[] = {
	{"backsecondary", eAttSlotBackSecondary}, {"backprimary", eAttSlotBackPrimary}, {"backweapon1", eAttSlotBackWeapon1},
	{"backweapon2", eAttSlotBackWeapon2},     {"backweapon3", eAttSlotBackWeapon3}, {"second_gun", eAttSlotSecondGun},
	{"itembox0", eAttSlotItemBox0},           {"itembox1", eAttSlotItemBox1},       {"itembox2", eAttSlotItemBox2},
	{"itembox3", eAttSlotItemBox3},           {"itembox4", eAttSlotItemBox4},       {"itembox5", eAttSlotItemBox5},
	{"itembox6", eAttSlotItemBox6},           {"itembox7", eAttSlotItemBox7},       {"itembox8", eAttSlotItemBox8},
	{"itembox9", eAttSlotItemBox9},
};

// Items that have a fixed slot but no tag of their own. All others share the slots from 31 down.
static constexpr NamedValue ITEM_SLOTS[] = {
	{"medikit", eAttSlotMedikit},
	{"gas_mask", eAttSlotGasMask},
	{"grenade", eAttSlotGrenade},
};

template <size_t count>
static i32 FindSlot(const NamedValue (&slots)[count], const char* name) {
	for (const NamedValue& slot : slots) {
		if (EqualNoCase(slot.name, name)) {
			return slot.value;
		}
	}
	return -1;
}

i32 CEntityManager::GetAttachSlotId(const char* tag, const char* item, i32* counter) {
	if (*counter == 0) {
		*counter = eAttSlotTotal;
	}
	if (*tag) {
		return FindSlot(TAG_SLOTS, tag);
	}
	const i32 fixed = FindSlot(ITEM_SLOTS, item);
	if (fixed != -1) {
		return fixed;
	}
	return *counter > eAttSlotFirstForOther ? --*counter : -2;
}

i32 CEntityManager::CallLevelStrings(const char* key) {
	HostServices* services = gm->GetHostServices();
	return services && services->pLevelStrings ? services->pLevelStrings->GetTextId(key) : 0;
}
