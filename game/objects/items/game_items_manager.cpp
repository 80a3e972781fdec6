#include "game/objects/items/game_items_manager.h"

CGameItemsMgr* g_pItemsMgr = nullptr;

CGameItemsMgr::CGameItemsMgr() {}
CGameItemsMgr::~CGameItemsMgr() {}

const GameItemInfo* CGameItemsMgr::FindById(i32 id) {
	return nullptr;
}

const GameItemInfo* CGameItemsMgr::FindByName(const char* name) {
	return nullptr;
}

const GameItemInfo* CGameItemsMgr::GetByIndex(i32 index) {
	return nullptr;
}

i32 CGameItemsMgr::GetCount() {
	return 0;
}

void CGameItemsMgr::Load() {}
void CGameItemsMgr::RegisterResources() {}

bool CGameItemsMgr::IsRegistered() {
	return false;
}
