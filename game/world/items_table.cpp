#include "game/world/items_table.h"

CItemstableMgr* g_pItemstableMgr = nullptr;

CItemstableMgr::CItemstableMgr() {}
CItemstableMgr::~CItemstableMgr() {}
void CItemstableMgr::Load(const char* folder) {}
void CItemstableMgr::AddWeaponEntry(i32 weapon) {}
void CItemstableMgr::Clear() {}

const CItemstableEntry* CItemstableMgr::Find(const char* name) {
	return nullptr;
}

const char* GetItemSlotName(i32 slot) {
	return nullptr;
}

i32 GetItemSlotByName(const char* name) {
	return eAttSlotTotal;
}

i32 FindModelItemSlot(IModel* model, const char* item) {
	return eAttSlotTotal;
}

i32 GetItemsTableEntryModel(const char* item) {
	return -1;
}

i32 GetItemsTableEntrySlotMode(const char* item) {
	return 0;
}

f32 GetItemsTableEntryOverforce(const char* item) {
	return 0.0f;
}

u32 GetItemsTableEntryFlags(const char* item) {
	return 0;
}

void GM_LoadAndRegisterItemsTable(const char* folder) {}
void GM_PrecacheFXSounds() {}
