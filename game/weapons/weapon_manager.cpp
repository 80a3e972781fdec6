#include "game/weapons/weapon_manager.h"

CWeaponManager* g_pWeaponMgr = nullptr;

CWeaponManager::CWeaponManager() {}
CWeaponManager::~CWeaponManager() {}
void CWeaponManager::Initialize() {}

i32 CWeaponManager::GetWeaponCount() {
	return 0;
}

const TWeaponRecord* CWeaponManager::GetWeaponRecordByIndex(i32 index) {
	return nullptr;
}

i32 CWeaponManager::GetWeaponAmmoCount(i32 weapon) {
	return 0;
}

const TAmmoRecord* CWeaponManager::GetWeaponAmmoRecord(i32 weapon, i32 index) {
	return nullptr;
}

const TWeaponRecord* CWeaponManager::FindWeaponRecordByType(i32 type) {
	return nullptr;
}

const TWeaponRecord* CWeaponManager::FindWeaponRecordByTypeName(const char* name) {
	return nullptr;
}

const TWeaponRecord* CWeaponManager::GetWeaponRecord(i32 weapon) {
	return nullptr;
}

const TWeaponRecord* CWeaponManager::FindWeaponRecordByName(const char* name) {
	return nullptr;
}

bool CWeaponManager::IsNonPlayerWeapon(i32 weapon) {
	return true;
}

const char* CWeaponManager::GetWeaponTypeName(i32 type) {
	return "<UnknownWeapon>";
}

const char* CWeaponManager::GetWeaponTagName(i32 weapon) {
	return "";
}

i32 CWeaponManager::GetWeaponTypeByName(const char* name) {
	return EWT_NONE;
}

i32 CWeaponManager::GetWeaponType(i32 weapon) {
	return EWT_NONE;
}

const char* CWeaponManager::GetFireTagName(i32 weapon) {
	return "";
}

const char* CWeaponManager::GetWeaponName(i32 weapon) {
	return GetWeaponNameById(weapon);
}

i32 CWeaponManager::GetWeaponIdByName(const char* name) {
	return FindWeaponId(name);
}

i32 CWeaponManager::GetModelIndex(i32 weapon) {
	return -1;
}

i32 CWeaponManager::GetFullModelIndex(i32 weapon) {
	return -1;
}

void CWeaponManager::PrecacheWeaponModels(i32 weapon) {}

const char* CWeaponManager::GetAmmoName(i32 ammo) {
	return "UnknownAmmo";
}

i32 CWeaponManager::GetAmmoTypeByName(const char* name) {
	return AMMO_TOTAL;
}

const TAmmoRecord* CWeaponManager::GetAmmoRecord(i32 ammo) {
	return nullptr;
}

const TAmmoRecord* CWeaponManager::FindAmmoRecordByName(const char* name) {
	return nullptr;
}

const char* CWeaponManager::GetAmmoHelpKey(i32 ammo) {
	return "nohelp";
}

i32 CWeaponManager::GetWeaponAmmoType(i32 weapon, i32 index) {
	return AMMO_TOTAL;
}

i32 CWeaponManager::GetWeaponSlot(i32 weapon) {
	return EWS_NONE;
}

bool CWeaponManager::PrecacheWeapon(const char* item) {
	return false;
}

bool CWeaponManager::IsWeaponPrecached(i32 weapon) {
	return false;
}

void CWeaponManager::ResetLevelState() {}

CWeapon* CWeaponManager::CreateWeapon(i32 weapon, CMonster* owner, bool hidden, const char* parameterPath) {
	return nullptr;
}

u32 CWeaponManager::GetWeaponCode(i32 weapon) {
	return 0;
}

i32 CWeaponManager::GetAmmoWeaponId(i32 ammo) {
	return EWI_TOTAL;
}

i32 CWeaponManager::GetFireEffectId(i32 weapon) {
	return 0;
}

i32 CWeaponManager::GetEjectBrassEffect(i32 weapon) {
	return 0;
}

void CWeaponManager::Archive(CMedia& media) {}
