// What the item names on the tags of models stand for.
#pragma once

#include "engine/game_export.h"
#include "game/world/attach_slots.h"

class IModel;

enum ItemFlags : u32 {
	ITF_ARMOR = 0x1,
	ITF_DONTDROP = 0x2,
	ITF_MUTABLE = 0x4,
	ITF_RANDOM = 0x8,
	ITF_HIDE = 0x10,
	ITF_RARELY = 0x20,
	ITF_WEAPON = 0x40,
	ITF_ONLYWOUNDED = 0x80,
	ITF_THINHAT = 0x100,
	ITF_EFFECT = 0x200,
	ITF_INVISIBLE = 0x400,       // leaves no physics item behind when it drops
};

// There is one, g_pItemstableMgr, from InitGame to ShutdownGame. Each level brings its own table.
class CItemstableMgr final : public IItemsTable {
public:
	CItemstableMgr();
	~CItemstableMgr();

	void Load(const char* folder) override;
	void AddWeaponEntry(i32 weapon) override;
	void Clear() override;
	const CItemstableEntry* Find(const char* name) override;
};

extern CItemstableMgr* g_pItemstableMgr;

// "itemslot5" for slot 5, until the next temporary text; null for other slots than 0 to 31.
const char* GetItemSlotName(i32 slot);
// eAttSlotTotal when no slot has that name.
i32 GetItemSlotByName(const char* name);
i32 FindModelItemSlot(IModel* model, const char* item);

// The entry's model (-1), slot mode, and flags; 0 without a table or an entry.
i32 GetItemsTableEntryModel(const char* item);
i32 GetItemsTableEntrySlotMode(const char* item);
f32 GetItemsTableEntryOverforce(const char* item);
u32 GetItemsTableEntryFlags(const char* item);

void GM_LoadAndRegisterItemsTable(const char* folder);
void GM_PrecacheFXSounds();
