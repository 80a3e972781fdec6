// The entity table, the wake list and the lists by type.
#include "game/entities/manager/entity_manager.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/model.h"
#include "game/clients/config_vars.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/text/text_tools.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_names.h"
#include "game/physics/files/physic_loader_cache.h"
#include "game/scripting/lua/lua_script.h"

CEntityManager* g_pEM = nullptr;
i32 g_nParsedEntities[32];
i32 g_nCreatedEntities[32];

constinit const EventTable<CEntityManager> CEntityManager::s_Events{
	{ET_PrecacheSound, &CEntityManager::EH_PrecacheSound},
	{ET_NextWeapon, &CEntityManager::EH_NextWeapon},
	{ET_PrevWeapon, &CEntityManager::EH_PrevWeapon},
	{ET_Weapon, &CEntityManager::EH_Weapon},
};

CEntityManager::CEntityManager() {
	for (const EntityTypeInfo& info : ENTITY_TYPES) {
		RegisterTypeKeyword(info.keyword, info.type);
	}
	m_pClients = std::make_unique<CClientTable>(std::max(sv_maxclients.Int(), 1));
}

CEntityManager::~CEntityManager() {
	// Entities and rooms use the global pointer until the last of them is deleted.
	g_pEM = this;
	FlushEntities();
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->Clear();
	}
	g_pEM = nullptr;
}

CEntity* CEntityManager::Create(u32 type) {
	const i32 index = m_Entities.Take();
	if (index < 0) {
		static const char FULL[] = "CEntityManager::Create() : Cannot add to entities array";
		gm->DPrintf("%s", FULL);
		DumpEntityStatistics();
		gm->Error(0, "%s", FULL);
		return nullptr;
	}
	CEntity* entity = CreateEntity(type);
	m_Entities[index] = entity;
	if (!entity) {
		ReleaseSlot(index);
		return nullptr;
	}
	entity->dwNumber = entity->dwSelfNumber = index;
	entity->m_nUID = EntityUid(m_nNextUID++);
	g_EntityNames.Renew(*entity);
	entity->m_nLocalClockBase = GetGameTime();
	if (entity->m_dwType & ET_SCANNERS) {
		AddEntityToLists(entity, RLB_TOUCH);
	}
	// Players tell the scripts themselves, once they are complete.
	if (type != ET_PLAYER) {
		CLuaScript::OnCreateEntity(index, type);
	}
	return entity;
}

void CEntityManager::Destroy(CEntity* entity) {
	const i32 index = entity->dwNumber;
	entity->PrepareRemoval();
	SleepEntity(entity);
	ReleaseSlot(index);
	ForgetLogicGroupMember(index);
	if (index == m_nCutsceneCamera) {
		SetCutsceneCamera(NO_ENTITY);
	}
	delete entity;
}

void CEntityManager::ReleaseSlot(i32 index) {
	if (m_Entities.IsUsed(index)) {
		m_Entities.Release(index);
	}
}

CEntity* CEntityManager::GetEntity(i32 index, EntityUid uid) const {
	CEntity* entity = GetEntityAt(index);
	return entity && entity->m_nUID == uid ? entity : nullptr;
}

CEntity* CEntityManager::GetEntityOfType(const TEntityRef& ref, u32 typeMask) const {
	CEntity* entity = ref.Get();
	return entity && (entity->m_dwType & typeMask) ? entity : nullptr;
}

void CEntityManager::UnregisterEntity(CEntity* entity) {
	if (entity->m_dwState & ESB_IN_VIEW_LIST) {
		for (CRoom& room : m_Rooms) {
			room.RemoveViewLink(entity, RVL_VIEWED_FROM);
			room.RemoveViewLink(entity, RVL_LOCATED_IN);
		}
	}
	for (i32 client = 0; client < m_pClients->GetCount(); client++) {
		TClientRecord& record = m_pClients->GetRecord(client);
		if (record.entity == entity) {
			record.entity = nullptr;
			record.entityIndex = NO_ENTITY;
		}
	}
}

void CEntityManager::DumpEntityStatistics() {
	gm->DPrintf("%s", "");
	gm->DPrintf("%s", "");
	gm->DPrintf("==== MAP: '%s';  FILE:'%s' ========================================================", GetMapFileName(), GetMapName());
	gm->DPrintf("%s", "");
	i32 live[32] = {};
	for (const CEntity* entity : m_Entities) {
		if (entity->m_dwType) {
			live[LowestSetBit(entity->m_dwType)]++;
		}
	}
	i32 parsed = 0, created = 0, total = 0;
	for (i32 bit = 0; bit < 32; bit++) {
		if (!*m_TypeNames[bit]) {
			continue;
		}
		gm->DPrintf("entity type %-20s: parsed %5d   created %5d   total %5d", MakeText("'%s'", m_TypeNames[bit]).text,
		            g_nParsedEntities[bit], g_nCreatedEntities[bit], live[bit]);
		parsed += g_nParsedEntities[bit];
		created += g_nCreatedEntities[bit];
		total += live[bit];
	}
	gm->DPrintf("TOTAL                           : parsed %5d   created %5d   total %5d", parsed, created, total);
	gm->DPrintf("%s", "");
}

void CEntityManager::WakeEntity(CEntity* entity, i32 delay) {
	entity = GetEntityAt(entity->dwNumber);
	if (!entity) {
		return;
	}
	const TMoment wakeTime = GetGameTime() + delay;
	if (entity->m_nWakeRecord == -1) {
		entity->m_nWakeRecord = m_WakeList.Take();
		if (entity->m_nWakeRecord != -1) {
			m_WakeList[entity->m_nWakeRecord] = {entity->dwNumber, wakeTime};
		}
		return;
	}
	TWakeRecord& record = m_WakeList[entity->m_nWakeRecord];
	record.wakeTime = std::max(record.wakeTime, wakeTime);
}

void CEntityManager::SleepEntity(CEntity* entity) {
	entity = GetEntityAt(entity->dwNumber);
	if (entity && entity->m_nWakeRecord != -1) {
		m_WakeList.Release(entity->m_nWakeRecord);
		entity->m_nWakeRecord = -1;
	}
}

void CEntityManager::SetPortalOpen(i32 portal, bool open) {
	if (portal >= 0 && portal < m_nPortals) {
		m_pPortalCounters[size_t(portal)] += open ? 1 : -1;
	}
}

void CEntityManager::ResetPortal(i32 portal, bool open) {
	if (portal < 0 || portal >= m_nPortals) {
		return;
	}
	i32& counter = m_pPortalCounters[size_t(portal)];
	counter = (counter == -1 ? 0 : counter) + i32(open);
}
