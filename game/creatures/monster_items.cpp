// How a creature picks up and wears items.
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/number_text.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item.h"
#include "game/objects/items/item_helpers.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

static bool IsAmmo(i32 type) {
	return type >= 0 && type < AMMO_TOTAL;
}

// --- Whether it takes the thing

// The item is only notified if something was taken. The creature has touched it in either case.
bool CMonster::TryPickUp(CEntity* item, bool forced) {
	if ((m_dwState & ESB_DYING) || !CanPickUpItem(item, forced)) {
		return false;
	}
	if (PickUpItem(item, forced)) {
		item->OnPickedUp(this);
	}
	return true;
}

bool CMonster::CanPickUpItem(CEntity* item, bool forced) {
	CAIItemInfo* info = item->GetItemInfo();
	if (!(item->m_dwState & ESB_ACTIVE) || !info) {
		return false;
	}
	const i32 subType = info->GetSubType(0);
	switch (info->m_nItemType) {
	case AIT_HEALTH: return info->m_bFlag || m_fHealth < m_fMaxHealth;
	case AIT_ARMOR: return info->m_bFlag || m_fArmor < GetPlayerMaxArmor();
	case AIT_WEAPON: return CanAddWeapon(subType);
	case AIT_AMMO: return IsAmmo(subType) && (info->m_bFlag || m_nAmmo[subType] < CLimits::GetMaxAmmo(subType));
	case AIT_POWERUP: return subType >= 0 && subType < PUT_TOTAL && !m_TimedEffects[subType].bActive;
	case AIT_SPECIAL:
		return m_dwType == ET_PLAYER && (!g_gamemode || CLuaScript::IsCanAcceptItem(item->dwNumber, dwNumber, info->GetName()));
	case AIT_MARKER:
	case AIT_FLAG:
	case AIT_BASE: return false;
	default: return true;
	}
}

// --- What it gets

bool CMonster::PickUpItem(CEntity* item, bool forced) {
	CAIItemInfo* info = item->GetItemInfo();
	if (!info) {
		return false;
	}
	const auto gain = [&](f32& value, f32 limit, i32 effect) {
		const f32 amount = f32(info->GetValue(0)) * GetAmmoQuantityCoeff();
		value += amount;
		if (!info->m_bFlag) {
			value = std::min(value, limit);
		}
		SendToClient(ClientFXRecord(effect, FloatToInt(amount + 0.5f)));
		return true;
	};
	switch (info->m_nItemType) {
	case AIT_HEALTH: return gain(m_fHealth, m_fMaxHealth, EFX_OBTAIN_HEALTH);
	case AIT_ARMOR: return gain(m_fArmor, GetPlayerMaxArmor(), EFX_OBTAIN_ARMOR);
	case AIT_WEAPON: return PickUpWeaponItem(*item, *info, 0, forced);
	case AIT_AMMO: return PickUpAmmo(*info);
	case AIT_POWERUP: return PickUpPowerup(info->GetSubType(0));
	case AIT_SPECIAL:
	case AIT_FLAG:
	case AIT_BASE: return true;
	case AIT_INFINITY_WEAPON: return info->MatchesGroup(dwNumber, i32(m_nUID)) && PickUpWeapons(*item, *info, forced);
	case AIT_INFINITY_AMMO: return info->MatchesGroup(dwNumber, i32(m_nUID)) && PickUpAmmoOfCrate(*item, *info);
	default: return false;
	}
}

bool CMonster::PickUpPowerup(i32 type) {
	if (type < 0 || type >= PUT_TOTAL) {
		return false;
	}
	GetPowerupInfo(m_TimedEffects[type], type);
	SetTimedEffect(type, true);
	SendToClient(ClientFXRecord(EFX_OBTAIN_POWERUP, type));
	return true;
}

// --- Ammunition

// The amount that comes with the weapon for that ammunition.
static i32 GetStandardAmmo(i32 type) {
	for (i32 i = 0; i < g_pWeaponMgr->GetWeaponCount(); i++) {
		const TWeaponRecord& record = *g_pWeaponMgr->GetWeaponRecordByIndex(i);
		for (i32 k = 0; k < g_pWeaponMgr->GetWeaponAmmoCount(record.id); k++) {
			if (record.ammoTypes[k] == type) {
				return record.clips[k];
			}
		}
	}
	return 0;
}

// Also gives the weapon that belongs to it, such as a grenade.
void CMonster::GainAmmo(i32 type, i32 count, bool isUnlimited) {
	m_nAmmo[type] += count;
	if (!isUnlimited) {
		m_nAmmo[type] = std::min(m_nAmmo[type], CLimits::GetMaxAmmo(type));
	}
	SendToClient(ClientFXRecord(EFX_OBTAIN_AMMO, count).SetInfo(type));
	const i32 weapon = g_pWeaponMgr->GetAmmoWeaponId(type);
	if (weapon != EWI_TOTAL && !(m_dwWeaponMask & (1u << weapon))) {
		AddWeapon(weapon);
	}
}

bool CMonster::PickUpAmmo(CAIItemInfo& info) {
	const i32 type = info.GetSubType(0), amount = info.GetValue(0);
	if (!IsAmmo(type)) {
		return false;
	}
	GainAmmo(type, amount < 0 ? GetStandardAmmo(type) : amount, info.m_bFlag);
	return true;
}

// An open crate is offered in each frame, so only what he really gets counts.
bool CMonster::PickUpAmmoOfCrate(CEntity& crate, CAIItemInfo& info) {
	bool isTaken = false;
	for (i32 part = 0; part < info.GetPartCount(); part++) {
		const i32 type = info.GetPartSubType(part);
		if (!(crate.dwAttachedItems & (1u << part)) || !IsAmmo(type) || m_nAmmo[type] >= CLimits::GetMaxAmmo(type)) {
			continue;
		}
		const i32 before = m_nAmmo[type];
		GainAmmo(type, info.GetValue(part), info.IsPartFlagged(part));
		if (m_nAmmo[type] != before) {
			info.RemovePart(part);
			isTaken = true;
		}
	}
	return isTaken;
}

// --- Weapons

bool CMonster::PickUpWeapons(CEntity& crate, CAIItemInfo& info, bool forced) {
	bool isTaken = false;
	for (i32 part = 0; part < info.GetPartCount(); part++) {
		if (crate.dwAttachedItems & info.GetPartMask() & (1u << part)) {
			isTaken |= PickUpWeaponItem(crate, info, part, forced);
		}
	}
	return isTaken;
}

// On some servers a weapon stays where it is, so that everybody who doesn't have one can take it.
static bool DoesItemStay(CAIItemInfo& info) {
	const char* stays = g_gamemode && info.IsAvailable() ? g_pEM->GetServerConfigVar("weapon_stay") : nullptr;
	return stays && std::atoi(stays) != 0;
}

// The creature takes a weapon that it doesn't have if there is room for it. From one that it has already it takes the
// ammunition, or it holds the second gun in its other hand.
bool CMonster::PickUpWeaponItem(CEntity& item, CAIItemInfo& info, i32 part, bool forced) {
	const i32 id = info.GetSubType(part);
	if (!g_pWeaponMgr->GetWeaponRecord(id)) {
		return false;
	}
	const i32 held = GetWeaponInSlot(g_pWeaponMgr->GetWeaponSlot(id));
	if (held != EWI_TOTAL && info.m_nItemType == AIT_INFINITY_WEAPON && item.m_dwType == ET_ITEM) {
		if (held != id && static_cast<CItem&>(item).HasSingleWeapon()) {
			item.m_dwState |= ESB_BLINKING_ITEM;
		}
	}
	const auto usePart = [&] {
		if (info.GetPartCount() > 0) {
			info.RemovePart(part);
		}
	};
	if (m_dwWeaponMask & (1u << id)) {
		CWeapon* weapon = m_pWeapons[id];
		if (weapon && !DoesItemStay(info) && weapon->GiveItemAmmo(info, this, part)) {
			SendToClient(ClientFXRecord(EFX_OBTAIN_AMMO, 0).SetInfo(weapon->GetAmmoType(EWM_PRIMARY)));
			usePart();
			return true;
		}
		if (!HasSecondGun() && GetItemSlotWeaponId(eAttSlotSecondGun) == id) {
			TakeSecondGun();
			return true;
		}
		return false;
	}
	if (forced && held != EWI_TOTAL) {
		return false;
	}
	AddWeapon(id);
	CWeapon* weapon = GetWeapon(id);
	if (!weapon) {
		return false;
	}
	weapon->SetClipAmmoOrFill(0);
	weapon->ResetRuntimeState();
	weapon->FillClipFromItem(info, this, part);
	SendToClient(ClientFXRecord(EFX_OBTAIN_WEAPON, id));
	usePart();
	return true;
}

// --- What the model wears

i32 CMonster::GetItemSlotWeaponId(i32 slot) {
	const char* slotName = GetItemSlotName(slot);
	const char* item = m_pModel && slotName ? m_pModel->GetSlotItem(slotName) : nullptr;
	const char* weapon = item ? std::strchr(item, '$') : nullptr;
	return weapon ? FindWeaponId(weapon + 1) : EWI_TOTAL;
}

void CMonster::TakeSecondGun() {
	if (GetItemSlotWeaponId(eAttSlotSecondGun) != EWI_TOTAL) {
		dwAttachedItems |= 1u << eAttSlotSecondGun;
	}
}

void CMonster::SetItemFlag(i32 slot, bool on) {
	const u32 bit = slot >= 0 && slot < eAttSlotTotal ? 1u << slot : 0;
	if (on) {
		dwAttachedItems |= bit & m_dwParsedItemSlots;
	} else {
		dwAttachedItems &= ~bit;
	}
}
