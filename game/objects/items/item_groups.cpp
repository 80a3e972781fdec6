#include "game/objects/items/item_groups.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"

CItemGroupeStorage* g_pItemGroupeStorage = nullptr;

struct CItemGroupeEntry {
	TShortString m_ItemName;
	i32 m_nNumber = 0; // 0 for an item without protection
};

struct CItemGroupe {
	TShortString m_Name;
	CItemGroupeEntry m_Entries[CVarsContainer::MAX_VALUES];
	i32 m_nEntries = 0;
	CItemGroupe* m_pNext = nullptr;

	void Archive(CMedia& media);
	// The item whose number comes before this entry's, or the entry's own.
	const char* GetProtector(const CItemGroupeEntry& entry) const {
		for (i32 i = 0; i < m_nEntries; i++) {
			if (m_Entries[i].m_nNumber != 0 && m_Entries[i].m_nNumber == entry.m_nNumber - 1) {
				return m_Entries[i].m_ItemName.text;
			}
		}
		return entry.m_ItemName.text;
	}
};

CItemGroupe* CItemGroupeStorage::Find(const char* name) const {
	CItemGroupe* groupe = m_pFirst;
	while (groupe && strcmp(groupe->m_Name.text, name)) {
		groupe = groupe->m_pNext;
	}
	return groupe;
}

void CItemGroupeStorage::Clear() {
	while (CItemGroupe* first = m_pFirst) {
		m_pFirst = first->m_pNext;
		DeleteObject(first);
	}
	m_pLast = nullptr;
}

void CItemGroupeStorage::CreateGroupe(const char* name, const CVarsContainer& words) {
	if (Find(name)) {
		gm->Warning(0, "Groupe with name %s already exist!!!!", name);
		return;
	}
	CItemGroupe* groupe = MakeObject<CItemGroupe>(TAG_LEVEL);
	if (!groupe) {
		return;
	}
	SetText(groupe->m_Name, name);
	for (i32 i = 0; i < words.count; i++) {
		const std::string_view word = words.GetString(i);
		const size_t colon = word.find(':');
		CItemGroupeEntry& entry = groupe->m_Entries[groupe->m_nEntries++];
		SetText(entry.m_ItemName, word.substr(0, colon));
		if (colon != word.npos) {
			entry.m_nNumber = ParseInt(word.data() + colon + 1);
		}
	}
	Append(groupe);
}

void CItemGroupeStorage::Append(CItemGroupe* groupe) {
	(m_pLast ? m_pLast->m_pNext : m_pFirst) = groupe;
	m_pLast = groupe;
}

void CItemGroupe::Archive(CMedia& media) {
	media.Archive(m_Name);
	media.Archive(m_nEntries);
	if (!media.Require(m_nEntries >= 0 && m_nEntries <= CVarsContainer::MAX_VALUES, "number of items in a group")) {
		m_nEntries = 0;
	}
	for (i32 i = 0; i < m_nEntries; i++) {
		media.Archive(m_Entries[i].m_ItemName);
		media.Archive(m_Entries[i].m_nNumber);
	}
}

void CItemGroupeStorage::Archive(CMedia& media) {
	i32 count = 0;
	for (const CItemGroupe* groupe = m_pFirst; groupe; groupe = groupe->m_pNext) {
		count++;
	}
	media.Archive(count);
	if (media.saving) {
		for (CItemGroupe* groupe = m_pFirst; groupe; groupe = groupe->m_pNext) {
			groupe->Archive(media);
		}
		return;
	}
	for (i32 i = 0; i < count && !media.failed; i++) {
		CItemGroupe* groupe = MakeObject<CItemGroupe>(TAG_LEVEL);
		if (!groupe) {
			media.failed = true;
			return;
		}
		groupe->Archive(media);
		if (media.failed || Find(groupe->m_Name.text)) {
			DeleteObject(groupe);
		} else {
			Append(groupe);
		}
	}
}

// --- On creatures

// Tells the hit zones of a worn item which slot holds its protector.
static void ProtectSlot(const CMonster& creature, i32 slot, const char* protector) {
	CHitZoneSet* zones = creature.m_pHitZones;
	const i32 guard = FindModelItemSlot(creature.m_pModel, protector);
	for (i32 zone = 0; zones && guard != eAttSlotTotal && zone < zones->m_nZones; zone++) {
		if (zones->m_pZones[zone].nSlot == slot) {
			zones->SetZoneItemGuard(zone, guard);
		}
	}
}

void CItemGroupeStorage::ApplyGroupe(const char* name, CEntity* entity) {
	if (!entity || !(entity->m_dwType & ET_MONSTER)) {
		return;
	}
	const CItemGroupe* groupe = Find(name);
	if (!groupe) {
		gm->Warning(0, "Groupe with name %s not exist!!!!", name);
		return;
	}
	CMonster& creature = *static_cast<CMonster*>(entity);
	creature.dwAttachedItems = 0;
	for (i32 slot = 0; creature.m_pModel && slot < eAttSlotTotal; slot++) {
		const char* item = creature.m_pModel->GetSlotItem(GetItemSlotName(slot));
		for (i32 i = 0; item && i < groupe->m_nEntries; i++) {
			const CItemGroupeEntry& entry = groupe->m_Entries[i];
			if (strcmp(entry.m_ItemName.text, item)) {
				continue;
			}
			const char* protector = groupe->GetProtector(entry);
			if (entry.m_nNumber != 0 && strcmp(protector, item)) {
				ProtectSlot(creature, slot, protector);
			}
			creature.dwAttachedItems |= 1u << slot;
		}
	}
}

void CItemGroupeStorage::ApplyGroupeToMonster(const char* groupe, const char* name) {
	CEntity* creature = g_pEM->FindEntityByName(name);
	if (creature && (creature->m_dwType & ET_MONSTER)) {
		ApplyGroupe(groupe, creature);
	} else {
		gm->Warning(0, "Monster with name %s not exist!!!!", name);
	}
}
