// Crates open for a player who comes near, and give him what he needs while he stands there.
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/text.h"
#include "game/core/events/event.h"
#include "game/core/game_clock.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item.h"
#include "game/objects/visitors.h"
#include "game/weapons/weapon_manager.h"

// --- Entries

// An unknown name makes an entry that nobody can take.
static i32 FindAmmo(const char* name) {
	const i32 ammo = g_pWeaponMgr ? g_pWeaponMgr->GetAmmoTypeByName(name) : i32(AMMO_TOTAL);
	if (ammo == AMMO_TOTAL) {
		gm->Warning(0, "Unknown ammo type %s", name);
	}
	return ammo;
}

static i32 FindWeapon(const char* name) {
	const i32 weapon = FindWeaponId(name);
	if (weapon == EWI_TOTAL) {
		gm->Warning(0, "Unknown weapon id %s", name);
	} else if (g_pWeaponMgr) {
		g_pWeaponMgr->PrecacheWeaponModels(weapon);
	}
	return weapon;
}

void CItem::AddEntry(CEvent* event) {
	const CVarsContainer& args = event->args;
	if (m_nEntryCount == MOST_ENTRIES) {
		gm->Warning(0, "EH_ItemParms Count of item is overflow %d", m_nEntryCount);
		return;
	}
	const i32 entry = m_nEntryCount++;
	m_aEntryAmount[entry] = args.GetInt(2);
	m_aEntryUnlimited[entry] = args.GetInt(3) == 1;
	if (m_nItemType == AIT_INFINITY_AMMO) {
		m_aEntrySubType[entry] = FindAmmo(args.GetString(4));
		return;
	}
	const i32 weapon = m_aEntrySubType[entry] = FindWeapon(args.GetString(4));
	if (entry == 0) {
		m_nSingleWeaponId = weapon;
	} else if (m_nSingleWeaponId != weapon) {
		m_nSingleWeaponId = EWI_TOTAL;
	}
}

bool CItem::HasSingleWeapon() {
	return m_nSingleWeaponId != EWI_TOTAL;
}

void CItem::RemovePart(i32 part) {
	if (m_nEntryCount > 0) {
		m_nPickedTime = GetGameTime(); // who only looks into the crate doesn't delay its return
		dwAttachedItems &= ~(1u << part);
		ClearPartBit(part);
	}
}

void CItem::ClearPartBit(i32 part) {
	if (m_nEntryCount > 0) {
		m_dwAvailableMask &= ~(1u << part);
	}
}

// --- Its user

bool CItem::MatchesGroup(i32 index, i32 uid) {
	CEntity* taker = g_pEM->GetEntity(index, EntityUid(uid));
	return m_nBoxState == IBS_OPEN && taker && taker->m_dwType == ET_PLAYER && taker->IsPresentIn(m_WorldPickBox);
}

void CItem::OnEnter(CEntity* other) {
	if (other->m_dwType != ET_PLAYER) {
		return;
	}
	if (!m_User.Get()) {
		m_User = other->GetRef();
	} else if (IsCrate() && m_nRespawnInterval <= 0) {
		Refill(); // as if it had been opened for him
	}
}

void CItem::OnLeave(CEntity* other) {
	const CEntity* user = m_User.Get();
	if (user && user != other) {
		return;
	}
	m_User = {};
	if (m_nItemType == AIT_INFINITY_WEAPON && HasSingleWeapon()) {
		m_dwState &= ~ESB_BLINKING_ITEM;
	}
}

// Somebody may have waited there while another one used it.
void CItem::CallNextUser() {
	TEntityList players;
	FindPresent(m_WorldPickBox, ET_PLAYER, players);
	for (CEntity* entity : players) {
		OnEnter(entity);
	}
}

// Gives all players there what they need. Who got something last comes last.
void CItem::Serve() {
	if (HasSingleWeapon()) {
		m_dwState &= ~ESB_BLINKING_ITEM; // unless one of them could exchange his weapon for it
	}
	TEntityList players;
	FindPresent(m_WorldPickBox, ET_PLAYER, players);
	i32 next = 0;
	for (i32 i = 0; i < players.count; i++) {
		next = players.entities[i]->GetRef() == m_nLastActivator ? i + 1 : next;
	}
	for (i32 i = 0; i < players.count; i++) {
		players.entities[(next + i) % players.count]->TryPickUp(this, true);
	}
}

// --- Opening and closing

void CItem::UpdateCrate() {
	CEntity* user = m_User.Get();
	// He may have died there, or begun to play again elsewhere; or a scene has hidden the crate.
	const bool isHidden = dwFlags & EF_HIDDEN;
	if (!m_User.IsEmpty() && (isHidden || !user || !user->IsCreature() || !user->IsPresentIn(m_WorldPickBox))) {
		OnLeave(user);
		return;
	}
	// Otherwise whoever stays there would keep it empty for the others.
	const bool isOpenedAnew = user && m_nBoxState == IBS_CLOSED;
	if (m_nRespawnInterval > 0 ? IsIntervalOver() : isOpenedAnew) {
		if (!user && m_dwAvailableMask == 0) {
			CallNextUser();
		}
		Refill();
	}
	if (m_nBoxState == IBS_CLOSED) {
		if (user) {
			m_nBoxState = IBS_OPENING;
			if (HasAnimations()) {
				SetAnim("open", 0);
			} else {
				FinishOpening();
			}
		}
	} else if (m_nBoxState == IBS_OPEN) {
		if (user) {
			Serve();
		} else {
			m_nBoxState = IBS_CLOSING;
			if (HasAnimations()) {
				SetAnim("close", 0);
			} else {
				FinishClosing();
			}
		}
	}
}

// Animations send this when they end.
void CItem::EH_StopAction(CEvent* event) {
	const char* action = event->args.GetString(1);
	if (EqualNoCase(action, "end_open")) {
		FinishOpening();
	} else if (EqualNoCase(action, "end_close")) {
		FinishClosing();
	}
}

void CItem::FinishOpening() {
	m_nBoxState = IBS_OPEN;
	Serve();
}

void CItem::FinishClosing() {
	m_nBoxState = IBS_CLOSED;
	UpdateAnimStates(true);
	SetAnim("default", 0);
	if (m_nRespawnInterval <= 0) {
		dwAttachedItems = 0;
	}
	if (m_nRespawnInterval <= 0 || m_dwAvailableMask != 0) {
		CallNextUser();
	}
}
