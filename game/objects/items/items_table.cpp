#include "game/objects/items/items_table.h"

CItemstableMgr* g_pItemstableMgr = nullptr;

CItemstableMgr::CItemstableMgr() {}
CItemstableMgr::~CItemstableMgr() {}
void CItemstableMgr::Load(const char* folder) {}
void CItemstableMgr::AddWeaponEntry(i32 weapon) {}
void CItemstableMgr::Clear() {}

const CItemstableEntry* CItemstableMgr::Find(const char* name) {
	return nullptr;
}
