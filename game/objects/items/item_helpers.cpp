#include "game/objects/items/item_helpers.h"

#include <array>
#include <cstring>

#include "engine/game_export.h"
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/text.h"
#include "game/core/text/text_tools.h"

const char* GetItemSlotName(i32 slot) {
	static const auto NAMES = [] {
		std::array<TShortString, eAttSlotTotal> names;
		for (i32 i = 0; i < eAttSlotTotal; i++) {
			names[i].Set(MakeText("itemslot%d", i).text);
		}
		return names;
	}();
	return slot >= 0 && slot < eAttSlotTotal ? NAMES[slot].text : nullptr;
}

// The first slot whose name passes the test.
template <class Test>
static i32 FindSlot(Test test) {
	i32 slot = 0;
	while (slot < eAttSlotTotal && !test(GetItemSlotName(slot))) {
		slot++;
	}
	return slot;
}

i32 GetItemSlotByName(const char* name) {
	return FindSlot([name](const char* slotName) { return !strcmp(name, slotName); });
}

i32 FindModelItemSlot(IModel* model, const char* item) {
	return FindSlot([=](const char* slotName) {
		const char* carried = model->GetSlotItem(slotName);
		return item && carried && !strcmp(carried, item);
	});
}

i32 GetItemSlotMode(const char* word) {
	for (i32 mode = 0; mode < i32(std::size(SLOT_MODE_WORDS)); mode++) {
		if (EqualNoCase(word, SLOT_MODE_WORDS[mode])) {
			return mode;
		}
	}
	gm->Error(2, "Bad slot mode %s", word);
	return easmNonPhysic;
}

static const CItemstableEntry* FindEntry(const char* item) {
	IItemsTable* table = gm->GetGameExports()->pItemsTable;
	return table ? table->Find(item) : nullptr;
}

QMatrix4 PlaceItemOnSlot(IModel* item, const QMatrix4& slot) {
	QMatrix4 attach;
	const i32 tag = item ? item->FindTag("attach") : -1;
	if (tag == -1 || !item->GetTagMatrix(tag, &attach, true)) {
		return slot;
	}
	MatrixInverse(attach);
	return MatrixMultiply(attach, slot);
}

i32 GetItemsTableEntryModel(const char* item) {
	const CItemstableEntry* entry = FindEntry(item);
	return entry ? entry->model : -1;
}

i32 GetItemsTableEntrySlotMode(const char* item) {
	const CItemstableEntry* entry = FindEntry(item);
	return entry ? entry->slotMode : 0;
}

f32 GetItemsTableEntryOverforce(const char* item) {
	const CItemstableEntry* entry = FindEntry(item);
	return entry ? entry->overforce : 0.0f;
}

u32 GetItemsTableEntryFlags(const char* item) {
	const CItemstableEntry* entry = FindEntry(item);
	return entry ? entry->flags : 0;
}

// The host's items table. A missing one is reported.
static IItemsTable* NeedItemsTable() {
	IItemsTable* table = gm->GetGameExports()->pItemsTable;
	if (!table) {
		gm->Error(2, "No itemstable manager !!");
	}
	return table;
}

void AddItemsTableWeaponEntry(i32 weapon) {
	if (IItemsTable* table = NeedItemsTable()) {
		table->AddWeaponEntry(weapon);
	}
}

void GM_LoadAndRegisterItemsTable(const char* folder) {
	if (IItemsTable* table = NeedItemsTable()) {
		table->Load(folder);
	}
}

void GM_PrecacheFXSounds() {
	ResName sound;
	sound.Set("waves/players/common/put_bomb");
	gm->pCM->RegisterSound(&sound);
}
