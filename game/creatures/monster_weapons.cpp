// The weapons that a creature carries.
//
// Each weapon belongs to one of seven slots, and a creature carries one weapon for each slot, in addition to its grenades.
// Changing weapons takes time: the weapon in the hand is put away first, over several frames. Only then is its place free,
// or the weapon is thrown away.
#include <cfloat>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/quaternion.h"
#include "engine/skip_bits.h"
#include "game/ai/attack_types.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_item.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"
#include "game/weapons/weapon_registrations.h"

// Grenades share a slot and are never thrown away. They stay with the creature when it changes to another weapon.
static bool IsGrenade(i32 weapon) {
	return weapon == EWI_MOLOTOV || weapon == EWI_GRENADE_M39 || weapon == EWI_GRENADE_STUN || weapon == EWI_BIGGUN_GRENADE;
}

static bool IsWeapon(i32 weapon) {
	return weapon >= 0 && weapon < EWI_TOTAL;
}

static i32 GetSlot(i32 weapon) {
	return g_pWeaponMgr ? g_pWeaponMgr->GetWeaponSlot(weapon) : EWS_NONE;
}

i32 CMonster::GetWeaponInSlot(i32 slot) const {
	return slot >= 0 && slot < EWS_NONE ? m_nSlotWeapon[slot] : EWI_TOTAL;
}

i32 CMonster::GetCurrentWeaponSlot() const {
	return GetSlot(m_nCurrentWeapon);
}

// --- Taking and giving away

bool CMonster::CanReplaceSlotWeapon(i32 weapon) {
	if (weapon == EWI_TOTAL) {
		return true;
	}
	const bool isChanging = m_nCurrentWeapon != EWI_TOTAL && GetWeaponInSlot(GetCurrentWeaponSlot()) != m_nCurrentWeapon;
	return m_nWeaponToDrop == EWI_TOTAL && !isChanging;
}

bool CMonster::CanAddWeapon(i32 weapon) {
	if (!IsWeapon(weapon) || (m_dwType == ET_PLAYER && g_pWeaponMgr && g_pWeaponMgr->IsNonPlayerWeapon(weapon))) {
		return false;
	}
	return IsGrenade(weapon) || CanReplaceSlotWeapon(GetWeaponInSlot(GetSlot(weapon)));
}

void CMonster::AddWeapon(i32 weapon, const char* parameterFile) {
	const i32 slot = GetSlot(weapon);
	if (!CanAddWeapon(weapon) || slot == EWS_NONE) {
		return;
	}
	if (weapon == m_nWeaponToDrop) {
		m_nWeaponToDrop = EWI_TOTAL; // it has been taken back before it was thrown
	}
	if (m_pWeapons[weapon]) {
		m_pWeapons[weapon]->ResetRuntimeState();
	} else {
		m_pWeapons[weapon] = g_pWeaponMgr->CreateWeapon(weapon, this, false, parameterFile);
	}
	const i32 previous = m_nSlotWeapon[slot];
	if (previous != EWI_TOTAL && previous != weapon && !IsGrenade(previous)) {
		ReplaceWeapon(previous);
	}
	m_nSlotWeapon[slot] = weapon;
	m_dwWeaponMask |= 1u << weapon;
	// Also while he puts away a weapon that he has just lost.
	const bool hasEmptyHands = m_nCurrentWeapon == EWI_NONE || GetWeaponInSlot(GetCurrentWeaponSlot()) == EWI_TOTAL;
	if (m_dwType == ET_PLAYER && !IsGrenade(weapon) && hasEmptyHands) {
		Post(MakeEvent(ET_Weapon, -1, slot));
	}
}

// A weapon in the hand is thrown away once it has been put away, any other at once.
void CMonster::ReplaceWeapon(i32 weapon) {
	const bool isInHand = weapon == m_nCurrentWeapon;
	CWeapon* object = m_pWeapons[weapon];
	if (!isInHand) {
		ThrowWeaponItem(weapon, object ? object->GetAmmo() : 0);
	} else if (object) {
		object->Reset();
	}
	RemoveWeapon(weapon);
	m_nWeaponToDrop = isInHand ? weapon : EWI_TOTAL;
}

void CMonster::RemoveWeapon(i32 weapon) {
	if (!IsWeapon(weapon) || !(m_dwWeaponMask & (1u << weapon))) {
		return;
	}
	if (weapon != m_nCurrentWeapon) {
		m_dwWeaponMask &= ~(1u << weapon);
	} else if (m_pWeapons[weapon]) {
		m_pWeapons[weapon]->Deactivate();
	}
	const i32 slot = GetSlot(weapon);
	if (slot != EWS_NONE) {
		m_nSlotWeapon[slot] = EWI_TOTAL;
	}
}

// --- Dropping

// The nearest weapon for that slot among the items that the creature touches.
static CEntity* FindWeaponItem(CMonster& monster, i32 slot) {
	TEntityList items;
	g_pEM->GetListEntitiesInBox(&monster, *monster.GetWorldBoxCached(), ET_ITEM | ET_PHYSICITEM, EF_HIDDEN, &items);
	CEntity* nearest = nullptr;
	f32 nearestDistance = FLT_MAX;
	for (CEntity* item : items) {
		CAIItemInfo* info = item->GetItemInfo();
		if (!info || info->m_nItemType != AIT_WEAPON || GetSlot(info->GetSubType(0)) != slot) {
			continue;
		}
		const f32 distance = Distance(item->origin, monster.origin);
		if (distance < nearestDistance) {
			nearest = item;
			nearestDistance = distance;
		}
	}
	return nearest;
}

void CMonster::DropWeapon() {
	if (m_nWantedWeaponSlot >= EWS_GRENADE) {
		return;
	}
	if (CEntity* item = FindWeaponItem(*this, m_nWantedWeaponSlot)) {
		TryPickUp(item, false);
		return;
	}
	const i32 weapon = GetSlotWeaponId();
	if (weapon == EWI_TOTAL || !CanReplaceSlotWeapon(weapon)) {
		return;
	}
	if (m_pWeapons[weapon]) {
		m_pWeapons[weapon]->Reset();
	}
	RemoveWeapon(weapon);
	m_nWeaponToDrop = weapon;
}

void CMonster::ThrowWeaponItem(i32 weapon, i32 count) {
	CPhysicPool* pool = GetPhysicPool();
	if (IsGrenade(weapon) || !pool || !IsWeapon(weapon)) {
		return;
	}
	CPhysic* object = pool->GetInstance(weapon);
	if (!object || object->m_dwType != ET_PHYSICITEM) {
		return;
	}
	// Otherwise he would have more of it each time he took the weapon up again.
	if (g_pWeaponMgr->GetWeaponCode(weapon) & WCD_AMMO_WITH_IT) {
		for (i32 i = 0; const TAmmoRecord* ammo = g_pWeaponMgr->GetWeaponAmmoRecord(weapon, i); i++) {
			count = std::min(count, GetAmmo(ammo->type));
			AddAmmo(ammo->type, -count);
		}
	}
	CPhysicItem* item = static_cast<CPhysicItem*>(object);
	ThrowItem(item, count);
	PlayBodySound(MST_DROP, 0);
	if (g_gamemode) {
		CLuaScript::OnWeaponDropped(dwNumber, item->dwNumber);
	}
}

// The item flies to a point in front of the creature, turned as it was carried.
void CMonster::ThrowItem(CPhysicItem* item, i32 count) {
	const BBox& box = *GetLocalBox();
	const QVec3 size = box.max - box.min;
	QVec3 forward;
	GetForward(forward);
	const QVec3 ahead = Normalized(Horizontal(forward));
	const QVec3 start = origin + QVec3{0, size.y / 2, 0} + ahead * std::hypot(size.x, size.z);
	const QQuaternion carried = AnglesToQuaternion({180, 90, 180});
	const QQuaternion turn = QuaternionMultiply(carried, AnglesToQuaternion(VectorToAngles(forward)));
	item->m_ItemInfo.SetValue(count);
	PlaceItem(*item, start, QuaternionToMatrix(turn));
	PlayBodySound(MST_DROP, 0);
}

// Who stands before a wall, a pane or a closed door would lose it behind that.
void CMonster::PlaceItem(CPhysicItem& item, const QVec3& position, const QMatrix3& turn) {
	static constexpr u32 IN_THE_WAY = ET_DOOR | ET_DOOREX | ET_CUSTOM | ET_BREAKABLE | ET_TECHNICS;
	static constexpr BBox ROOM_TO_TURN = {{-300, -100, -300}, {300, 100, 300}};
	QVec3 centre;
	GetCenter(centre);
	TraceResult way{};
	g_pEM->Trace(&way, this, IN_THE_WAY, &centre, &position, &ROOM_TO_TURN, LETS_PHYSICS_PASS);
	const QVec3 start = way.startSolid ? centre : way.end;
	item.Place(start, turn.rows, TraceFromCenter(start));
}

void CMonster::DropWeaponsOnDeath() {
	if (!g_gamemode || m_nDropMode != 1) {
		return;
	}
	DropWeapon();
	CWeapon* weapon = GetCurrentWeapon();
	if (weapon && m_nWeaponToDrop != EWI_TOTAL) {
		ThrowWeaponItem(m_nWeaponToDrop, i32(f32(weapon->m_nClipCapacity) * (0.5f + 0.4f * RandomShare())));
		m_dwWeaponMask &= ~(1u << m_nWeaponToDrop);
		m_nWeaponToDrop = EWI_TOTAL;
	}
}

// --- Changing

void CMonster::SelectWeapon(i32 slot) {
	if (slot == GetCurrentWeaponSlot()) {
		return;
	}
	CWeapon* current = GetCurrentWeapon();
	if (current && (current->GetState() & (EWST_ACTIVATING | EWST_DEACTIVATING | EWST_JAMMED))) {
		return;
	}
	const i32 weapon = GetWeaponInSlot(slot);
	if (weapon == EWI_TOTAL || !m_pWeapons[weapon] || !m_pWeapons[weapon]->CanAttack()) {
		return;
	}
	if (current) {
		current->Deactivate();
	}
	m_nWantedWeaponSlot = slot;
}

i32 CMonster::ChooseNextSlot(i32 slot, i32 direction) {
	static constexpr i32 FIRST = EWS_PISTOL, LAST = EWS_GRENADE, MOST_STEPS = 8;
	for (i32 step = 0; step < MOST_STEPS; step++) {
		slot += direction < 0 ? -1 : 1;
		slot = slot < FIRST ? LAST : slot > LAST ? FIRST : slot;
		const i32 weapon = m_nSlotWeapon[slot];
		if (weapon != EWI_TOTAL && m_pWeapons[weapon] && m_pWeapons[weapon]->HasAmmo()) {
			return slot;
		}
	}
	return EWS_NONE;
}

void CMonster::TakeWantedWeapon() {
	m_nCurrentWeapon = GetSlotWeaponId();
	ResetAttackAfterMoveTime();
	if (CWeapon* weapon = GetCurrentWeapon()) {
		weapon->Activate();
	}
}

void CMonster::UpdateWeaponSwitch() {
	if (m_nCurrentWeapon == EWI_TOTAL) {
		TakeWantedWeapon();
		return;
	}
	// A weapon that couldn't be made needn't be put away.
	CWeapon* weapon = GetCurrentWeapon();
	if (weapon && weapon->GetState() != EWST_DEACTIVATED) {
		return;
	}
	if (m_nWeaponToDrop != EWI_TOTAL) {
		// This isn't always the weapon in the hand: it may have been selected, and dropped before it got there.
		CWeapon* dropped = m_pWeapons[m_nWeaponToDrop];
		ThrowWeaponItem(m_nWeaponToDrop, dropped ? dropped->GetAmmo() : 0);
		m_nWeaponToDrop = EWI_TOTAL;
	}
	const bool isReplaced = GetWeaponInSlot(GetCurrentWeaponSlot()) != m_nCurrentWeapon;
	if (isReplaced && !IsGrenade(m_nCurrentWeapon)) {
		m_dwWeaponMask &= ~(1u << m_nCurrentWeapon);
	}
	TakeWantedWeapon();
}

void CMonster::SyncWeaponState() {
	dwFlags = (dwFlags & ~EF_SHOWN_WEAPON_MASK) | (u32(m_nCurrentWeapon + 1) & EF_SHOWN_WEAPON_MASK);
}

// --- Choosing

i32 CMonster::SelectBestWeapon(bool onlyUsable) {
	i32 best = EWI_TOTAL;
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		const bool isCarried = m_dwWeaponMask & (1u << weapon);
		if (!isCarried || (onlyUsable && !(m_pWeapons[weapon] && m_pWeapons[weapon]->HasAmmo()))) {
			continue;
		}
		if (best == EWI_TOTAL || IsWeaponPreferred(weapon, best)) {
			best = weapon;
		}
	}
	return best;
}

void CMonster::SelectPreferredWeapon() {
	i32 best = EWI_TOTAL;
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		if (GetWeapon(weapon) && (best == EWI_TOTAL || IsWeaponPreferred(weapon, best))) {
			best = weapon;
		}
	}
	if (best != EWI_TOTAL) {
		SelectWeapon(GetSlot(best));
	}
}

CWeapon* CMonster::FindWeaponByType(i32 type) {
	for (i32 id = 0; id < EWI_TOTAL; id++) {
		CWeapon* weapon = GetWeapon(id);
		if (weapon && weapon->GetWeaponType() == type) {
			return weapon;
		}
	}
	return nullptr;
}

bool CMonster::ReloadWeaponParameters(i32 weapon) {
	CWeapon* object = GetWeapon(weapon);
	return object && object->ResetParameterFile();
}

// --- Ammunition

void CMonster::AddAmmo(i32 type, i32 count) {
	if (type >= 0 && type < AMMO_TOTAL) {
		m_nAmmo[type] += count;
	}
}
