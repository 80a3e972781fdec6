// The pools in saved games: which slots are taken, and the entity of every slot.
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic_pool.h"

void CPhysicPool::ArchiveTypes(CMedia& media) {
	for (PhysicPoolType& row : m_Types) {
		media.Archive(row.type);
		media.ArchiveUnsigned(row.model);
		media.ArchiveUnsigned(row.m_nPoolSize);
		media.ArchiveUnsigned(row.m_nPreallocSize);
		media.ArchiveUnsigned(row.requested);
		media.ArchiveRaw(row.path, sizeof row.path);
		const bool isGood = row.type == 0 || row.type == ET_PHYSICITEM || row.type == ET_PHYSICGRENADE || row.type == ET_PHYSICFETISH;
		if (!media.Require(isGood && row.m_nPoolSize >= 0 && row.m_nPoolSize <= MOST_SLOTS, "pool of physics objects")) {
			return;
		}
		row.path[sizeof row.path - 1] = '\0';
	}
	media.ArchiveUnsigned(m_nTypes);
	if (!media.Require(m_nTypes >= 0 && m_nTypes <= NO_PHYSIC_POOL, "number of physics pools")) {
		m_nTypes = 0;
	}
}

// --- Slots

void CPhysicPool::SaveSlots(CMedia& media, const SlotTable& table, i32 capacity) {
	for (i32 slot = 0; slot < capacity; slot++) {
		// There was no memory for the slots, perhaps.
		i32 entity = slot < table.capacity ? table.slots[slot].entity : NO_ENTITY;
		media.ArchiveUnsigned(entity);
	}
	i32 used = table.used;
	media.ArchiveUnsigned(used);
	for (i32 slot = 0; slot < table.capacity; slot++) {
		if (table.slots[slot].nextFree == IN_USE) {
			i32 index = slot, entity = table.slots[slot].entity;
			media.ArchiveUnsigned(index);
			media.ArchiveUnsigned(entity);
		}
	}
}

// Those in front of it go back in their order, so that the last of them is the next to be taken.
bool CPhysicPool::SlotTable::TakeAt(i32 wanted) {
	std::vector<i32> others;
	i32 slot = Take();
	for (; slot != -1 && slot != wanted; slot = Take()) {
		others.push_back(slot);
	}
	std::sort(others.begin(), others.end());
	for (i32 other : others) {
		Give(other);
	}
	return slot == wanted;
}

void CPhysicPool::SlotTable::OrderFreeAsLoaded() {
	i32 last = capacity - 1;
	while (last >= 0 && slots[last].nextFree != IN_USE) {
		slots[last].nextFree = last + 1;
		last--;
	}
	freeHead = last + 1;
	for (i32 slot = 0; slot < last; slot++) {
		if (slots[slot].nextFree != IN_USE) {
			slots[slot].nextFree = std::exchange(freeHead, slot);
		}
	}
}

static void ReportSlots(CMedia& media, i32 code) {
	gm->Error(2, "CPhysicPool::Archive loading error line %d", code);
	media.failed = true;
}

void CPhysicPool::LoadSlots(CMedia& media, SlotTable& table, i32 capacity) {
	if (!media.Require(table.Create(capacity), "memory for physics pools")) {
		return;
	}
	for (i32 slot = 0; slot < capacity; slot++) {
		media.ArchiveUnsigned(table.slots[slot].entity);
	}
	i32 used = 0;
	media.ArchiveUnsigned(used);
	for (i32 i = 0; i < used && !media.failed; i++) {
		i32 slot = -1;
		media.ArchiveUnsigned(slot);
		if (media.failed) {
			return;
		}
		if (slot < 0 || slot >= capacity) {
			ReportSlots(media, 769);
		} else if (!table.TakeAt(slot)) {
			ReportSlots(media, 776);
		} else {
			media.ArchiveUnsigned(table.slots[slot].entity);
		}
	}
}

void CPhysicPool::Archive(CMedia& media) {
	media.Mark("CPhysicPool");
	ArchiveTypes(media);
	// The debris isn't there yet when a save is loaded: its turn begins anew.
	media.Forget([this] { m_Cursor = {}; });
	CEntity* cursor = media.saving ? m_Cursor.Get() : nullptr;
	g_pEM->ArchiveEntityPtr(cursor, media);
	m_bInitialized |= !media.saving;
	for (i32 type = 0; type < m_nTypes && !media.failed; type++) {
		if (m_Types[type].m_nPoolSize <= 0) {
			continue;
		}
		if (media.saving) {
			SaveSlots(media, m_Slots[type], m_Types[type].m_nPoolSize);
			media.Forget([this, type] { m_Slots[type].OrderFreeAsLoaded(); });
		} else {
			LoadSlots(media, m_Slots[type], m_Types[type].m_nPoolSize);
		}
	}
}
