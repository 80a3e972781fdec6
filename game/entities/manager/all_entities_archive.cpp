// Saves and loads a level's entities, with their rooms and lists.
//
// All entities are made before the first of them reads its own values, so references between them can be resolved in any
// order.
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_cvars.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_list_check.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/manager/entity_names.h"
#include "game/physics/world/stepper.h"
#include "game/weapons/weapon.h"

static void PrintDeveloper(const char* text) {
	if (g_developer) {
		gm->DPrintf("%s", text);
	}
}

void CEntityManager::ArchiveEntityPtr(CEntity*& entity, CMedia& media) {
	media.Mark("<e>");
	i32 index = media.saving && entity ? entity->dwNumber : NO_ENTITY;
	media.ArchiveUnsigned(index);
	if (!media.saving) {
		entity = media.failed ? nullptr : GetEntityAt(index);
	}
}

static void ArchivePortals(CMedia& media) {
	CEntityManager& em = *g_pEM;
	PrintDeveloper(media.saving ? "Saving" : "Loading");
	if (!media.saving) {
		em.m_nPortals = gm->pWorld->GetPortalCount();
		em.m_pPortalCounters = std::make_unique<i32[]>(size_t(em.m_nPortals));
	}
	media.ArchiveRaw(em.m_pPortalCounters.get(), u32(em.m_nPortals) * sizeof(i32));
}

// --- The table

static void SaveTable(CMedia& media) {
	PrintDeveloper("Starting to write entities");
	i32 count = g_pEM->m_Entities.GetCount();
	media.ArchiveUnsigned(count);
	for (CEntity* entity : g_pEM->m_Entities) {
		i32 number = entity->dwNumber;
		media.Archive(number);
		media.Archive(entity->m_dwType);
		entity->ArchiveIdentity(media);
		if (g_developer) {
			gm->DPrintf("Entity %d (%08X) header saved", entity->dwNumber, entity->m_dwType);
		}
	}
}

static void LoadSlot(CMedia& media) {
	auto& entities = g_pEM->m_Entities;
	i32 index = -1;
	u32 type = 0;
	media.Archive(index);
	media.Archive(type);
	if (media.failed || !media.Require(entities.TakeAt(index), "entity index")) {
		return;
	}
	CEntity* entity = CreateEntity(type);
	if (!media.Require(entity, "entity type")) {
		entities.Release(index);
		return;
	}
	entities[index] = entity;
	entity->ArchiveIdentity(media);
	entity->dwNumber = entity->dwSelfNumber = index;
	g_EntityNames.Renew(*entity);
}

static void ArchiveTable(CMedia& media) {
	if (media.saving) {
		SaveTable(media);
		media.Forget([] { g_pEM->m_Entities.OrderFreeAsLoaded(); });
		return;
	}
	u32 count = 0;
	media.Archive(count);
	for (u32 i = 0; i < count && !media.failed; i++) {
		LoadSlot(media);
	}
}

static void ArchiveRooms(CMedia& media) {
	CEntityManager& em = *g_pEM;
	i32 count = media.saving ? em.m_nRooms : 0;
	media.ArchiveUnsigned(count);
	if (!media.Require(count >= 0 && count <= MAX_ROOMS, "number of rooms")) {
		return;
	}
	em.m_nRooms = count;
	for (i32 i = 0; i < count && !media.failed; i++) {
		em.m_Rooms[i].Archive(media);
	}
}

static void ArchiveTypeLists(CMedia& media) {
	for (i32 bit = 0; bit < 32; bit++) {
		for (CEntity** end : {&g_pEM->m_pTypeHead[bit], &g_pEM->m_pTypeTail[bit]}) {
			i32 index = media.saving && *end ? (*end)->dwNumber : NO_ENTITY;
			media.Archive(index);
			if (!media.saving) {
				*end = media.failed ? nullptr : g_pEM->GetEntityAt(index);
			}
		}
	}
}

// --- The entities' own values

// Checks the values that other code uses without checking.
static void CheckEntity(CMedia& media, CEntity& entity, i32 index) {
	const CEntityManager& em = *g_pEM;
	media.Require(entity.m_nListRoom >= -1 && entity.m_nListRoom < em.m_nRooms && entity.room < MAX_ROOMS, "room of an entity");
	if (!em.IsWakeSlotInUse(entity.m_nWakeRecord) || em.m_WakeList[entity.m_nWakeRecord].entity != index) {
		entity.m_nWakeRecord = -1;
	}
	entity.dwNumber = index;
}

static void ArchiveEntities(CMedia& media) {
	const auto& entities = g_pEM->m_Entities;
	for (i32 index = entities.GetFirst(); index != -1 && !media.failed; index = entities.GetNext(index)) {
		entities[index]->Archive(media);
		if (!media.saving) {
			CheckEntity(media, *entities[index], index);
		}
	}
}

// True when every chain of owners has an end.
static bool DoOwnersEnd(const CEntityManager& em) {
	for (const CEntity* entity : em.m_Entities) {
		for (i32 steps = 0; entity; entity = entity->m_Owner.Get()) {
			if (steps++ > MAX_ENTITIES) {
				return false;
			}
		}
	}
	return true;
}

static void CheckLinks(CMedia& media) {
	CEntityManager& em = *g_pEM;
	if (media.saving || !media.Require(DoOwnersEnd(em), "owner of an entity")) {
		return;
	}
	if (!AreEntityListsWhole(em)) {
		gm->Warning(0, "The lists of entities in the saved game contradict each other: they are made anew");
		RebuildEntityLists(em);
	} else {
		for (CEntity* entity : em.m_Entities) {
			if (entity->m_nListRoom != -1) {
				em.m_Boxes.Add(*entity, entity->m_nListRoom);
			}
		}
	}
	for (i32 room = 0; room < em.m_nRooms; room++) {
		for (const CRoom::ViewList& list : em.m_Rooms[room].m_ViewLists) {
			for (const CRoom::ViewNode* node = list.head; node; node = node->next) {
				node->entity->m_dwState |= ESB_IN_VIEW_LIST; // otherwise he would remain in that list when he is deleted
			}
		}
	}
}

// Saves don't hold the order of the boxes, in which entities are found.
static void SortBoxes(CMedia& media) {
	media.Forget([] {
		for (i32 room = 0; room < g_pEM->m_nRooms; room++) {
			g_pEM->m_Boxes.Sort(room);
		}
	});
}

static void ArchivePhysics(CMedia& media) {
	if (g_pPhysicThread) {
		g_pPhysicThread->Archive(media);
	}
}

// --- The whole

static void FinishLoading(CEntityManager& em) {
	if (g_pAIManager) {
		g_pAIManager->FinishLoading();
	}
	for (i32 client = 0; client < em.m_pClients->GetCount(); client++) {
		if (TClientRecord* record = em.m_pClients->Find(client)) {
			record->entity = em.GetEntityAt(record->entityIndex);
		}
	}
	em.ReadDoorSounds(true);
}

void CEntityManager::External(CMedia& media) {
	media.ArchiveParts({
		[](CMedia& stream) { stream.Mark("CEntityManager::External"); },
		CAIManager::LoadFromSave,
		[](CMedia& stream) { g_pEM->Archive(stream); },
		CWeapon::GlobalArchive,
		[](CMedia& stream) { g_CommonSoundCache.Archive(stream); },
		[](CMedia& stream) { g_WeaponSoundCache.Archive(stream); },
		ArchivePortals,
		ArchiveTable,
		ArchiveRooms,
		CAIManager::ArchiveStorages,
		ArchiveTypeLists,
		ArchiveEntities,
		CheckLinks,
		SortBoxes,
		ArchivePhysics,
	});
	if (media.saving) {
		PrintDeveloper("Writing entities finished");
	} else if (media.failed) {
		ForgetEntityLists(*this);
	} else {
		FinishLoading(*this);
	}
}
