// A player's weapons and items: the cursor over his weapon slots, the quick grenade, and the named items that he has.
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/weapon_records.h"
#include "game/core/bits.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/creatures/player/player.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/event_arguments.h"
#include "game/objects/items/game_items_manager.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

void CPlayer::EnsureWeapon(i32 weapon) {
	if (weapon < 0 || weapon >= EWI_TOTAL) {
		return;
	}
	if (!m_pWeapons[weapon] && g_pWeaponMgr) {
		m_pWeapons[weapon] = g_pWeaponMgr->CreateWeapon(weapon, this, false, nullptr);
	}
	m_dwWeaponMask &= ~(1u << weapon);
}

void CPlayer::ReloadWeapons() {
	g_ScriptCache.Clear(); // otherwise the old texts would be used
	for (i32 id = 0; id < EWI_TOTAL; id++) {
		if (m_pWeapons[id]) {
			DeleteObject(m_pWeapons[id]);
			m_pWeapons[id] = g_pWeaponMgr->CreateWeapon(id, this, false, nullptr);
		}
	}
	ReadQuickWeapons();
}

void CPlayer::ReadQuickWeapons() {
	m_QuickKnife.ReadParameters("mifs/weapons/knife.mif");
	m_QuickGrenades.ReadParameters("mifs/weapons/quick_grenade_m39.mif", "mifs/weapons/quick_grenade_stun.mif",
	                               "mifs/weapons/quick_molotov.mif");
}

// --- Choosing

void CPlayer::SelectWeapon(i32 slot) {
	const i32 weapon = GetWeaponInSlot(slot);
	// The grenade in his hand is no longer the one that he would throw.
	if (m_nPlayerSlot == EWS_GRENADE && weapon != EWI_TOTAL && weapon != m_nQuickGrenadeId && weapon == m_nCurrentWeapon) {
		if (CWeapon* current = GetCurrentWeapon()) {
			current->Deactivate();
		}
	}
	m_nSlotWeapon[EWS_GRENADE] = m_nQuickGrenadeId;
	if (weapon != EWI_TOTAL) {
		m_nPlayerSlot = slot;
	}
}

// While he throws a quick grenade, his hands are empty.
void CPlayer::SyncWeaponState() {
	const i32 weapon = m_nCurrentWeapon;
	if (m_QuickGrenades.IsActive()) {
		m_nCurrentWeapon = EWI_NONE;
	}
	CMonster::SyncWeaponState();
	m_nCurrentWeapon = weapon;
}

static constexpr i32 GRENADE_CYCLE[] = {EWI_GRENADE_M39, EWI_GRENADE_STUN, EWI_MOLOTOV};

void CPlayer::EH_ChangeWeaponType(CEvent* event) {
	static constexpr i32 QUICK_GRENADE = 4, KINDS = i32(std::size(GRENADE_CYCLE));
	if (!HasLeastArguments(*event, 2, 1, "Player", "EH_ChangeWeaponType")) {
		return;
	}
	const i32 at = i32(std::find(std::begin(GRENADE_CYCLE), std::end(GRENADE_CYCLE), m_nQuickGrenadeId) - GRENADE_CYCLE);
	if (event->args.GetInt(1) != QUICK_GRENADE || at == KINDS) {
		return;
	}
	for (i32 step = 1; step <= KINDS; step++) {
		const i32 next = GRENADE_CYCLE[(at + step) % KINDS];
		CWeapon* weapon = GetWeapon(next);
		if (!weapon || weapon->GetAmmo() <= 0) {
			continue;
		}
		m_nQuickGrenadeId = next;
		if (m_nPlayerSlot == EWS_GRENADE) {
			if (CWeapon* current = GetCurrentWeapon()) {
				current->Deactivate();
			}
			m_nSlotWeapon[EWS_GRENADE] = next;
		}
		return;
	}
}

// --- For displays

void CPlayer::GetWeaponHudInfo(TWeaponStatusRecord* out) {
	static constexpr i32 MOST_SHOWN = 999;
	*out = {};
	CEntity* vehicle = m_nVehicle.Get();
	CMonster* holder = m_nVehicle.IsEmpty() ? this : vehicle ? vehicle->GetMonster() : nullptr;
	CWeapon* weapon = holder ? holder->GetCurrentWeapon() : nullptr;
	if (weapon) {
		weapon->FillStatusRecord(*out);
		out->ammo = std::min(out->ammo, MOST_SHOWN);
		out->clip = std::min(out->clip, MOST_SHOWN);
	}
}

static const char* GetSlotName(i32 slot) {
	static constexpr const char* NAMES[] = {"melee", "pistol", "rifle", "mgun", "heavy", "grenade", "custom"};
	return slot >= 0 && slot < EWS_NONE ? NAMES[slot] : "<UnknownWeaponSlot>";
}

void CPlayer::DumpWeapons() {
	static constexpr i32 LINE = 16, SLOTS = 300, ORDERS = 500;
	IScreenText* text = gm->GetHostServices()->pScreenText;
	if (!text || !g_pWeaponMgr) {
		return;
	}
	for (i32 i = 0; i < AMMO_TOTAL; i++) {
		text->PrintAt(20, 30 + LINE * i, "%2d: %4d - %s", i, m_nAmmo[i], g_pWeaponMgr->GetAmmoName(i));
	}
	text->PrintAt(ORDERS, 30, "current: %s", g_pWeaponMgr->GetWeaponName(m_nCurrentWeapon));
	text->PrintAt(ORDERS, 45, "drop: %s", g_pWeaponMgr->GetWeaponName(m_nWeaponToDrop));
	text->PrintAt(ORDERS, 60, "slot: %s", GetSlotName(m_nWantedWeaponSlot));
	for (i32 slot = 0; slot < EWS_NONE; slot++) {
		const i32 y = 75 + LINE * slot;
		if (slot == m_nWantedWeaponSlot) {
			text->PrintAt(SLOTS - 10, y, "*");
		}
		if (slot == m_nPlayerSlot) {
			text->PrintAt(SLOTS - 20, y, ">");
		}
		text->PrintAt(SLOTS, y, "%d: %s", slot, g_pWeaponMgr->GetWeaponName(m_nSlotWeapon[slot]));
	}
}

// --- Named items. Each may have a bit for being carried and another one for being in use

bool CPlayer::HasItemBit(i32 bit) const {
	return bit >= 0 && bit < i32(sizeof m_GameItems) * 8 && (m_GameItems[bit / 8] >> bit % 8 & 1);
}

void CPlayer::SetItemBit(i32 bit, bool set) {
	if (bit >= 0 && bit < i32(sizeof m_GameItems) * 8) {
		u8& byte = m_GameItems[bit / 8];
		SetBits(byte, 1 << bit % 8, set);
	}
}

static void TellItem(const CPlayer& player, const char* problem, const char* operation, const char* item, const char* end = "") {
	gm->Printf("%s CEntity(\"%s\")::%s( %s )%s", problem, player.GetPrintName(), operation, item, end);
}

// Null for an item that isn't registered, which is reported.
const GameItemInfo* CPlayer::FindGameItem(const char* name, const char* problem, const char* operation) {
	if (!g_pItemsMgr) {
		return nullptr;
	}
	const GameItemInfo* item = g_pItemsMgr->FindByName(name);
	if (!item) {
		gm->Printf("%s", problem);
		gm->Printf("CEntity(\"%s\")::%s( %s )", GetPrintName(), operation, name);
	}
	return item;
}

static constexpr const char* UNKNOWN_ASKED = "Error !, reqwesting info about item, that not registred.";

void CPlayer::AddGameItem(const char* name) {
	const GameItemInfo* item = FindGameItem(name, "Error !, attemping to add non registred game item.", "AddGameItem");
	if (!item) {
		return;
	}
	if (HasItemBit(item->number)) {
		TellItem(*this, "Warning !", "AddGameItem", name, ", this entity already has this item.");
	}
	SetItemBit(item->number, true);
}

void CPlayer::RemoveGameItem(const char* name) {
	const GameItemInfo* item = FindGameItem(name, "Error !, attemping to remove non registred game item.", "RemoveGameItem");
	if (!item) {
		return;
	}
	if (!HasItemBit(item->number)) {
		TellItem(*this, "Warning !", "RemoveGameItem", name, ", has not this item.");
		return;
	}
	if (HasItemBit(item->activeNumber)) {
		DeActivateGameItem(name);
	}
	SetItemBit(item->number, false);
	SetItemBit(item->activeNumber, false);
}

bool CPlayer::HasGameItem(const char* name) {
	const GameItemInfo* item = FindGameItem(name, UNKNOWN_ASKED, "HasGameItem");
	return item && HasItemBit(item->number);
}

void CPlayer::ActivateGameItem(const char* name) {
	const GameItemInfo* item = FindGameItem(name, "Error !, attemping to activate non registred game item.", "ActivateGameItem");
	if (!item) {
		return;
	}
	if (!HasItemBit(item->number)) {
		TellItem(*this, "Error !", "ActivateGameItem", name, ", has not this item.");
	} else if (HasItemBit(item->activeNumber)) {
		TellItem(*this, "Warning !", "ActivateGameItem", name, ", already active.");
	} else {
		SetItemBit(item->activeNumber, true);
	}
}

void CPlayer::DeActivateGameItem(const char* name) {
	const GameItemInfo* item = FindGameItem(name, "Error !, attemping to deactivate non registred game item.", "DeActivateGameItem");
	if (!item || !item->canActivate || item->activeNumber == -1) {
		return;
	}
	if (!HasItemBit(item->activeNumber)) {
		TellItem(*this, "Warning !", "DeActivateGameItem", name, ", already deactivated.");
	}
	SetItemBit(item->activeNumber, false);
}

bool CPlayer::IsGameItemActive(const char* name) {
	const GameItemInfo* item = FindGameItem(name, UNKNOWN_ASKED, "IsGameItemActive");
	if (item && !item->canActivate) {
		gm->Printf("Error !, reqwesting info about item, that can not be activated.");
		return false;
	}
	return item && HasItemBit(item->activeNumber);
}
