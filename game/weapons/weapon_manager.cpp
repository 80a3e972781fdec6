#include "game/weapons/weapon_manager.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/resources.h"
#include "engine/stream/media.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/text_tools.h"
#include "game/effects/sound_cache.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item_helpers.h"
#include "game/weapons/shots/lead_shots.h"
#include "game/weapons/standard_weapon.h"
#include "game/weapons/weapon_registrations.h"

CWeaponManager* g_pWeaponMgr = nullptr;

CWeaponManager::CWeaponManager() {
	std::fill(std::begin(m_Ammo), std::end(m_Ammo), TAmmoRecord{AMMO_TOTAL, "", "", EWI_TOTAL});
	for (TWeaponRecord& record : m_Weapons) {
		record = {};
		record.id = EWI_TOTAL;
		std::fill(std::begin(record.ammoTypes), std::end(record.ammoTypes), i32(AMMO_TOTAL));
	}
	std::fill(std::begin(m_nModels), std::end(m_nModels), -1);
	std::fill(std::begin(m_nFullModels), std::end(m_nFullModels), -1);
	g_pLeadShots = MakeObject<TLeadShotList>(TAG_PERMANENT, LEAD_SHOT_SLOTS);
}

CWeaponManager::~CWeaponManager() {
	DeleteObject(g_pLeadShots);
}

// --- Registration

void CWeaponManager::Initialize() {
	CWeaponStd::ClearAltAnimationCounts();
	RegisterAmmoTypes();
	for (const TWeaponRegistration& row : WEAPON_REGISTRATIONS) {
		RegisterWeapon(row);
	}
}

void CWeaponManager::RegisterAmmoType(const TAmmoRecord& record) {
	if (GetAmmoRecord(record.type)) {
		gm->Error(0, "Ammo type Id %d, already registerd", record.type);
	}
	if (FindAmmoRecordByName(record.name)) {
		gm->Error(0, "Ammo type name \"%s\", already registerd", record.name);
	}
	m_Ammo[record.type] = record;
}

void CWeaponManager::RegisterAmmoTypes() {
	for (i32 type = 0; type < AMMO_TOTAL; type++) {
		const AmmoTypeInfo& info = AMMO_TYPES[type];
		RegisterAmmoType({type, info.name, info.helpKey, info.weapon});
	}
	for (i32 type = 0; type < AMMO_TOTAL; type++) {
		if (!GetAmmoRecord(type)) {
			gm->Error(0, "Ammo type with id %d not registerd", type);
		}
	}
}

// Makes a weapon without an owner to learn the properties of its kind.
void CWeaponManager::RegisterWeapon(const TWeaponRegistration& row) {
	CWeapon* probe = row.factory(nullptr, false);
	if (!probe) {
		return;
	}
	probe->ResetParameters();
	const i32 id = probe->GetWeaponId(), ammo = probe->GetAmmoType(EWM_PRIMARY);
	if (id >= 0 && id < EWI_TOTAL) {
		TWeaponRecord& record = m_Weapons[id];
		record.type = probe->GetWeaponType();
		record.slot = probe->m_nWeaponSlot;
		record.id = id;
		record.model.Set(game_debug_disable_weapon_models ? nullptr : row.model);
		record.fullModel.Set(row.fullModel);
		record.displayKey.Set(row.displayKey);
		if (ammo != AMMO_TOTAL) {
			record.ammoTypes[0] = ammo;
			record.clips[0] = probe->m_nClipCapacity;
		}
		record.code = row.code;
		record.factory = row.factory;
	}
	DeleteObject(probe);
	if (ammo != AMMO_TOTAL && !GetAmmoRecord(ammo)) {
		gm->Error(0, "CWeaponManager::RegisterWeapon\nInvalid ammo type detected, with id %d\nNo ammo associated with this id", ammo);
	}
}

// --- Weapons

const TWeaponRecord* CWeaponManager::GetWeaponRecord(i32 weapon) {
	return weapon >= 0 && weapon < EWI_TOTAL && m_Weapons[weapon].id == weapon ? &m_Weapons[weapon] : nullptr;
}

i32 CWeaponManager::GetWeaponCount() {
	i32 count = 0;
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		count += GetWeaponRecord(weapon) != nullptr;
	}
	return count;
}

const TWeaponRecord* CWeaponManager::GetWeaponRecordByIndex(i32 index) {
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		const TWeaponRecord* record = GetWeaponRecord(weapon);
		if (record && index-- == 0) {
			return record;
		}
	}
	return nullptr;
}

const TWeaponRecord* CWeaponManager::FindWeaponRecordByType(i32 type) {
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		const TWeaponRecord* record = GetWeaponRecord(weapon);
		if (record && record->type == type) {
			return record;
		}
	}
	return nullptr;
}

const TWeaponRecord* CWeaponManager::FindWeaponRecordByTypeName(const char* name) {
	const i32 type = GetWeaponTypeByName(name);
	return type != EWT_NONE ? FindWeaponRecordByType(type) : nullptr;
}

bool CWeaponManager::IsNonPlayerWeapon(i32 weapon) {
	return !(GetWeaponCode(weapon) & WCD_PLAYER);
}

u32 CWeaponManager::GetWeaponCode(i32 weapon) {
	const TWeaponRecord* record = GetWeaponRecord(weapon);
	return record ? record->code : 0;
}

i32 CWeaponManager::GetWeaponType(i32 weapon) {
	const TWeaponRecord* record = GetWeaponRecord(weapon);
	return record ? record->type : i32(EWT_NONE);
}

i32 CWeaponManager::GetWeaponSlot(i32 weapon) {
	const TWeaponRecord* record = GetWeaponRecord(weapon);
	return record ? record->slot : i32(EWS_NONE);
}

// --- Names

const char* CWeaponManager::GetWeaponTypeName(i32 type) {
	return type >= 0 && type < EWT_NONE ? WEAPON_TYPE_NAMES[type] : "<UnknownWeapon>";
}

i32 CWeaponManager::GetWeaponTypeByName(const char* name) {
	return i32(std::find(std::begin(WEAPON_TYPE_NAMES), std::end(WEAPON_TYPE_NAMES), std::string_view(name)) - WEAPON_TYPE_NAMES);
}

// Empty hands have the tag without a weapon's name.
const char* CWeaponManager::GetWeaponTagName(i32 weapon) {
#define TAG_NAME(id, name) "tag_weapon1$" name,
	static constexpr const char* NAMES[] = {FOR_EACH_WEAPON(TAG_NAME)};
#undef TAG_NAME
	return weapon == EWI_NONE ? "tag_weapon1" : weapon > 0 && weapon < EWI_TOTAL ? NAMES[weapon] : "tag_weapon1$<UnknownWeaponID>";
}

const char* CWeaponManager::GetFireTagName(i32 weapon) {
#define TAG_NAME(id, name) "tag_fire1$" name,
	static constexpr const char* NAMES[] = {FOR_EACH_WEAPON(TAG_NAME)};
#undef TAG_NAME
	return weapon == EWI_NONE ? "tag_fire1" : weapon > 0 && weapon < EWI_TOTAL ? NAMES[weapon] : "tag_fire1$<UnknownWeaponID>";
}

// --- Ammunition

const TAmmoRecord* CWeaponManager::GetAmmoRecord(i32 ammo) {
	return ammo >= 0 && ammo < AMMO_TOTAL && m_Ammo[ammo].type == ammo ? &m_Ammo[ammo] : nullptr;
}

const TAmmoRecord* CWeaponManager::FindAmmoRecordByName(const char* name) {
	for (i32 ammo = 0; ammo < AMMO_TOTAL; ammo++) {
		const TAmmoRecord* record = GetAmmoRecord(ammo);
		if (record && std::strcmp(record->name, name) == 0) {
			return record;
		}
	}
	return nullptr;
}

const char* CWeaponManager::GetAmmoName(i32 ammo) {
	const TAmmoRecord* record = GetAmmoRecord(ammo);
	return record ? record->name : "UnknownAmmo";
}

i32 CWeaponManager::GetAmmoTypeByName(const char* name) {
	const TAmmoRecord* record = FindAmmoRecordByName(name);
	return record ? record->type : i32(AMMO_TOTAL);
}

const char* CWeaponManager::GetAmmoHelpKey(i32 ammo) {
	const TAmmoRecord* record = GetAmmoRecord(ammo);
	return record ? record->helpKey : "nohelp";
}

i32 CWeaponManager::GetAmmoWeaponId(i32 ammo) {
	const TAmmoRecord* record = GetAmmoRecord(ammo);
	return record ? record->weapon : i32(EWI_TOTAL);
}

i32 CWeaponManager::GetWeaponAmmoCount(i32 weapon) {
	const TWeaponRecord* record = GetWeaponRecord(weapon);
	return record ? i32(std::ranges::count_if(record->ammoTypes, [](i32 type) { return type != AMMO_TOTAL; })) : 0;
}

i32 CWeaponManager::GetWeaponAmmoType(i32 weapon, i32 index) {
	const TWeaponRecord* record = GetWeaponRecord(weapon);
	if (record) {
		for (i32 type : record->ammoTypes) {
			if (type != AMMO_TOTAL && index-- == 0) {
				return type;
			}
		}
	}
	return AMMO_TOTAL;
}

const TAmmoRecord* CWeaponManager::GetWeaponAmmoRecord(i32 weapon, i32 index) {
	return GetAmmoRecord(GetWeaponAmmoType(weapon, index));
}

// --- Effects of a shot

i32 CWeaponManager::GetFireEffectId(i32 weapon) {
	static constexpr i32 FIRST = EWI_WALTER, OTHERS = 30;
	static constexpr i32 EFFECTS[] = {32, 27, 33, 30, 29, 29, 34, 34, 35, 36, 30, 28, 31, 37, 30, 38, 30, 30, 30, 30, 39, 40};
	static_assert(FIRST + std::size(EFFECTS) == EWI_CANNON_LIGHT + 1);
	return weapon >= FIRST && weapon <= EWI_CANNON_LIGHT ? EFFECTS[weapon - FIRST] : OTHERS;
}

i32 CWeaponManager::GetEjectBrassEffect(i32 weapon) {
	switch (weapon) {
	case EWI_WALTER:
	case EWI_LUGER:
	case EWI_COLT:
	case EWI_MP40:
	case EWI_PPSH:
	case EWI_THOMPSON: return EFX_PISTOL_EJECTBRASS;
	case EWI_ITHACA37: return EFX_SHOTGUN_EJECTBRASS;
	default: return EFX_MGUN_EJECTBRASS;
	}
}

void ShowWeaponFire(CEntity& owner, i32 weapon) {
	owner.SendEffect(g_pWeaponMgr->GetFireEffectId(weapon), -1);
	gm->SendClientFX(ClientFXRecord(g_pWeaponMgr->GetEjectBrassEffect(weapon), owner.dwNumber));
}

// --- Models

bool CWeaponManager::IsWeaponPrecached(i32 weapon) {
	switch (weapon) {
	case EWI_NONE:
	case EWI_MELEE:
	case EWI_BALLLIGHTNING:
	case EWI_CANNON:
	case EWI_CANNON_LIGHT:
	case EWI_BLUDGEON:
	case EWI_BUTTOFWEAPON: return true;
	default: return GetModelIndex(weapon) != -1 && GetFullModelIndex(weapon) != -1;
	}
}

// True when the model wasn't registered before.
static bool RegisterWeaponModel(const TShortString& name, i32& model) {
	if (name.IsEmpty() || model != -1) {
		return false;
	}
	ResName file;
	file.Set(MakeText("models\\mifs\\weapons\\%s", name.text).text);
	model = gm->pCM->RegisterModel(&file);
	return true;
}

void CWeaponManager::PrecacheWeaponModels(i32 weapon) {
	static constexpr i32 RUNNING = 4;
	const TWeaponRecord* record = GetWeaponRecord(weapon);
	if (!record) {
		return;
	}
	if (g_developer && !IsWeaponPrecached(weapon) && gm->GetServerState() == RUNNING && !g_gamemode) {
		gm->Warning(0, "Tries to precache weapon %s during gameplay!", GetWeaponName(weapon));
	}
	if (RegisterWeaponModel(record->model, m_nModels[weapon])) {
		RunModelInitServer(this, m_nModels[weapon]);
	}
	RegisterWeaponModel(record->fullModel, m_nFullModels[weapon]);
	if (IsWeaponPrecached(weapon)) {
		gm->SendClientFX(ClientFXRecord(EFX_SYNC_WEAPON, weapon));
	}
}

bool CWeaponManager::PrecacheWeapon(const char* item) {
	static constexpr std::string_view PREFIX = "weapon$";
	const i32 weapon = std::string_view(item).starts_with(PREFIX) ? FindWeaponId(item + PREFIX.size()) : i32(EWI_TOTAL);
	if (weapon == EWI_TOTAL) {
		return false;
	}
	if (!IsWeaponPrecached(weapon)) {
		PrecacheWeaponModels(weapon);
	}
	AddItemsTableWeaponEntry(weapon);
	return true;
}

void CWeaponManager::ResetLevelState() {
	std::fill(std::begin(m_nModels), std::end(m_nModels), -1);
	std::fill(std::begin(m_nFullModels), std::end(m_nFullModels), -1);
	for (auto& row : m_HitChances) {
		std::fill(std::begin(row), std::end(row), 100.0f);
	}
}

CWeapon* CWeaponManager::CreateWeapon(i32 id, CMonster* owner, bool hidden, const char* parameterPath) {
	const TWeaponRecord* record = GetWeaponRecord(id);
	CWeapon* weapon = record ? record->factory(owner, hidden) : nullptr;
	if (weapon) {
		weapon->Initialize(parameterPath);
	}
	return weapon;
}

// --- Events, which come from the lines of the weapons' models

constexpr EventTable<CWeaponManager> CWeaponManager::s_Events = {{ET_PrecacheSound, &CWeaponManager::EH_PrecacheSound}};

void CWeaponManager::EH_PrecacheSound(CEvent* event) {
	g_WeaponSoundCache.Precache(event->args.GetString(1));
}

// --- Saved games

void CWeaponManager::Archive(CMedia& media) {
	for (i32 weapon = 0; weapon < EWI_TOTAL && !media.failed; weapon++) {
		bool isPrecached = IsWeaponPrecached(weapon);
		media.Archive(isPrecached);
		if (!media.saving && isPrecached && !media.failed) {
			PrecacheWeaponModels(weapon);
			if (GetFullModelIndex(weapon) != -1) {
				AddItemsTableWeaponEntry(weapon); // or the dead would keep the one on their back
			}
		}
	}
	for (auto& row : m_HitChances) {
		for (f32& chance : row) {
			media.Archive(chance);
		}
	}
}
