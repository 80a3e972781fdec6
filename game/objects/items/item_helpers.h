// Where items hang on models, and what the level's items table says about them.
#pragma once

#include "engine/math/matrix.h"
#include "game/core/attach_slots.h"

class IModel;

// "itemslot5" for slot 5; null outside 0 to 31.
const char* GetItemSlotName(i32 slot);
// eAttSlotTotal when no slot has that name.
i32 GetItemSlotByName(const char* name);
// The slot in which the model has that item, or eAttSlotTotal.
i32 FindModelItemSlot(IModel* model, const char* item);
// The place of an attached item: its model's tag "attach" lies on the slot's tag.
QMatrix4 PlaceItemOnSlot(IModel* item, const QMatrix4& slot);
// The SlotMode for a word of the items table. An unknown word is reported and gives easmNonPhysic.
i32 GetItemSlotMode(const char* word);

// What the items table says about an item. Without a table or an entry, the model is -1 and everything else 0.
i32 GetItemsTableEntryModel(const char* item);
i32 GetItemsTableEntrySlotMode(const char* item);
f32 GetItemsTableEntryOverforce(const char* item);
u32 GetItemsTableEntryFlags(const char* item); // ItemFlags

void AddItemsTableWeaponEntry(i32 weapon);

// The steps of precaching a level that concern items and effects.
void GM_LoadAndRegisterItemsTable(const char* folder);
void GM_PrecacheFXSounds();
