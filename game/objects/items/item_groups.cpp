#include "game/objects/items/item_groups.h"

CItemGroupeStorage* g_pItemGroupeStorage = nullptr;

CItemGroupeStorage::CItemGroupeStorage() {}
CItemGroupeStorage::~CItemGroupeStorage() {}
void CItemGroupeStorage::CreateGroupe(const char* name, const CVarsContainer& words) {}
void CItemGroupeStorage::ApplyGroupe(const char* groupe, CEntity* creature) {}
void CItemGroupeStorage::ApplyGroupeToMonster(const char* groupe, const char* creature) {}
void CItemGroupeStorage::Clear() {}
