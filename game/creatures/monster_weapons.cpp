// The weapons that a creature carries, and how it changes them.
#include "game/creatures/monster.h"

#include "game/weapons/weapon_manager.h"

void CMonster::DropWeapon() {}
void CMonster::ThrowWeaponItem(i32 weapon, i32 count) {}
void CMonster::ThrowItem(CPhysicItem* item, i32 count) {}
void CMonster::DropWeaponsOnDeath() {}
void CMonster::AddWeapon(i32 weapon, const char* parameterFile) {}
void CMonster::RemoveWeapon(i32 weapon) {}
void CMonster::SyncWeaponState() {}
void CMonster::SelectNextWeapon() {}
void CMonster::SelectPrevWeapon() {}
void CMonster::SelectWeapon(i32 slot) {}
void CMonster::UpdateWeaponSwitch() {}
void CMonster::SelectPreferredWeapon() {}

bool CMonster::CanAddWeapon(i32 weapon) {
	return false;
}

bool CMonster::CanReplaceSlotWeapon(i32 weapon) {
	return false;
}

i32 CMonster::ChooseNextSlot(i32 slot, i32 direction) {
	return EWS_NONE;
}

i32 CMonster::SelectBestWeapon(bool onlyUsable) {
	return EWI_TOTAL;
}

CWeapon* CMonster::FindWeaponByType(i32 type) {
	return nullptr;
}

i32 CMonster::GetCurrentWeaponSlot() const {
	return g_pWeaponMgr ? g_pWeaponMgr->GetWeaponSlot(m_nCurrentWeapon) : EWS_NONE;
}

i32 CMonster::GetSlotWeaponId() const {
	return EWI_TOTAL;
}

bool CMonster::ReloadWeaponParameters(i32 weapon) {
	return false;
}

i32 CMonster::GetAmmo(i32 type) {
	return 0;
}

void CMonster::AddAmmo(i32 type, i32 count) {}
