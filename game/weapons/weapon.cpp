#include "game/weapons/weapon.h"

#include "game/core/game_clock.h"
#include "game/weapons/shots/launch.h"

const char* GetWeaponStateName(u32 state) {
	return "_UNKNOW_STATE_";
}

const char* GetGrenadeExplosionName(i32 weapon) {
	return "";
}

CWeapon::CWeapon(CMonster* owner, bool hidden) : m_pOwner(owner), m_bHidden(hidden) {}
CWeapon::~CWeapon() {}
void CWeapon::Archive(CMedia& media) {}
bool CWeapon::ProcessEvent(CEvent* event, bool keep) {
	return false;
}

void CWeapon::ReadParameterFile(const char* path, bool postLoad) {}
void CWeapon::ProcessParameters(CFileWriter* output, CScript* script, bool read) {}
void CWeapon::ResetParameters() {}
void CWeapon::Initialize(const char* parameterPath) {}
void CWeapon::PlayAnimation(const char* name) {}
void CWeapon::OnParametersLoaded() {}

const char* CWeapon::GetWeaponName() {
	return GetWeaponNameById(GetWeaponId());
}

void CWeapon::ReloadParameters(CScript* script) {}
void CWeapon::ResetRuntimeState() {}
void CWeapon::Update() {}

u32 CWeapon::GetNextActionTime() {
	return GetGameTime() + 100;
}

bool CWeapon::IsSwitchComplete() {
	u32 state = GetState();
	return state != EWST_ACTIVATING && state != EWST_DEACTIVATING && state != EWST_JAMMED;
}

void CWeapon::LoadAltAnimations(const char* parameterPath) {}
void CWeapon::FillStatusRecord(TWeaponStatusRecord& record) {}

bool CWeapon::GiveItemAmmo(CAIItemInfo& item, CEntity* receiver, i32 part) {
	return false;
}

void CWeapon::FillClipFromItem(CAIItemInfo& item, CEntity* receiver, i32 part) {}

void CWeapon::PrecacheWeaponry() {}
