// The weapons that an actor carries.
//
// The first two firearms count as main and second gun: it strikes with their butts. A pistol makes way for a longer one.
#include <bit>

#include "engine/game_import.h"
#include "engine/math/matrix.h"
#include "engine/model.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/objects/items/item_helpers.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_item.h"
#include "game/weapons/scripted_weapon.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"

static bool IsPistol(i32 weapon) {
	return weapon >= EWI_WALTER && weapon <= EWI_COLT;
}

// Those with a butt to strike with.
static bool IsButtWeaponCarrier(i32 weapon) {
	return (weapon >= EWI_WALTER && weapon <= EWI_MGDP) || weapon == EWI_PHENIX;
}

// Weapons that can hang on his back, several at a time.
static constexpr u32 SHOWN_WEAPONS = 0x3E0 | 1u << EWI_SVT40 | 0x7FE000 | 1u << EWI_PHENIX;
static_assert((SHOWN_WEAPONS & (1u << EWI_PANZERSHREK)) && !(SHOWN_WEAPONS & (1u << EWI_K98_SNIPER)) &&
              !(SHOWN_WEAPONS & (1u << EWI_SVT40_NO_SNIPER)));

// --- Taking and losing

void CActor::NoteGun(i32 weapon) {
	if (m_nMainGunId == EWI_TOTAL) {
		m_nMainGunId = weapon;
	} else if (m_nSecondGunId != EWI_TOTAL) {
		gm->Warning(0x10, "There is more of two buttofweapons for Actor '%s', mode '%s'", GetPrintName(), GetModelFile());
	} else if (IsPistol(m_nMainGunId) && !IsPistol(weapon)) {
		m_nSecondGunId = m_nMainGunId;
		m_nMainGunId = weapon;
	} else {
		m_nSecondGunId = weapon;
	}
}

void CActor::AddWeapon(i32 weapon, const char* parameterFile) {
	if (GetWeapon(weapon)) {
		return;
	}
	CMonster::AddWeapon(weapon, parameterFile);
	CWeapon* object = GetWeapon(weapon);
	if (!object) {
		return;
	}
	if (IsButtWeaponCarrier(weapon)) {
		NoteGun(weapon);
	}
	if (weapon == EWI_BIGGUN) {
		m_dwActorSettings |= AIAP_BIGGUN;
	}
	if (std::popcount(m_dwWeaponMask & SHOWN_WEAPONS) > 1) {
		m_dwActorSettings |= AIAP_MULTIWEAPON;
	}
	if (m_pAttackBrain) {
		m_pAttackBrain->AddWeaponAttacks(weapon, object);
	}
	CPhysicPool* pool = HAND_GRENADES & (1u << weapon) ? nullptr : GetPhysicPool(); // these weapons can't lie on the ground
	if (pool) {
		pool->CheckPool(CPhysicPool::ClampType(weapon));
	}
}

// The object of a weapon that he carried before is still there, and serves again.
bool CActor::AIU_AddWeapon(const char* weapon, const char* parameterFile) {
	const i32 id = FindWeaponId(weapon);
	if (id == EWI_TOTAL) {
		gm->Warning(0, "CActor::AIU_AddWeapon(%s), weapon can not be added.", weapon);
		return false;
	}
	if (GetWeapon(id)) {
		return false;
	}
	AddWeapon(id, parameterFile);
	SyncWeaponState();
	return true;
}

void CActor::RemoveWeapon(i32 weapon) {
	for (i32* gun : {&m_nMainGunId, &m_nSecondGunId}) {
		if (*gun == weapon) {
			*gun = i32(EWI_TOTAL);
		}
	}
	CMonster::RemoveWeapon(weapon);
}

void CActor::DropWeapon() {
	const i32 weapon = m_nWantedWeaponSlot < EWS_GRENADE ? GetSlotWeaponId() : i32(EWI_TOTAL);
	if (CWeapon* object = GetWeapon(weapon)) {
		object->Reset();
		RemoveWeapon(weapon);
		m_nWeaponToDrop = weapon;
	}
}

// The item begins to fall from the hand, in the position in which it was held.
void CActor::ThrowItem(CPhysicItem* item, i32 count) {
	QMatrix4 hand, grip;
	IModel* model = item->m_pModel;
	if (!GetTagMatrixByName("tag_weapon1", hand, false) || !model || !model->GetTagMatrix(model->FindTag("tag_weapon1"), &grip, true)) {
		CMonster::ThrowItem(item, count);
		return;
	}
	MatrixInverse(grip);
	const QMatrix4 place = MatrixMultiply(grip, hand);
	item->m_ItemInfo.SetValue(count);
	PlaceItem(*item, MatrixGetTranslation(place), Matrix3FromMatrix4(place));
}

// --- What others see

// The one that is in the hand: a strike with a butt shows the gun.
i32 CActor::GetAnimWeaponId() {
	if (m_pScriptedWeapon && m_pScriptedWeapon->m_nWeapon != EWI_TOTAL) {
		return m_pScriptedWeapon->m_nWeapon;
	}
	if (m_dwActorSettings & AIAP_BIGGUN) {
		return EWI_BIGGUN;
	}
	return m_nCurrentWeapon == EWI_BUTTOFWEAPON ? GetButtWeaponId() : m_nCurrentWeapon;
}

void CActor::SyncWeaponState() {
	dwFlags = (dwFlags & ~EF_SHOWN_WEAPON_MASK) | (u32(GetAnimWeaponId() + 1) & EF_SHOWN_WEAPON_MASK);
}

void CActor::DumpCurrentWeaponStatistics() {
	if (CWeapon* weapon = GetCurrentWeapon()) {
		weapon->DumpStatistics();
	}
}

// --- Ammunition by kind of weapon, for the brain file

bool CActor::AIR_WeaponUsable(i32 type) {
	CWeapon* weapon = type >= 0 && type < EWT_NONE ? FindWeaponByType(type) : nullptr;
	return weapon && (weapon->IsFireModeUsable(1) || weapon->IsFireModeUsable(2));
}

f32 CActor::AIR_WeaponAmmo(i32 type) {
	CWeapon* weapon = FindWeaponByType(type);
	return weapon ? f32(weapon->GetAmmo()) : 0;
}

f32 CActor::AIR_WeaponClipAmmo(i32 type) {
	CWeapon* weapon = FindWeaponByType(type);
	return weapon ? f32(weapon->GetClipAmmo()) : 0;
}

f32 CActor::AIR_WeaponClipFilling(i32 type) {
	CWeapon* weapon = FindWeaponByType(type);
	return weapon ? weapon->GetClipFilling() * 100 : 0;
}

f32 CActor::AIR_WeaponAmmoFilling(i32 type) {
	CWeapon* weapon = FindWeaponByType(type);
	return weapon ? weapon->GetAmmoFilling() * 100 : 0;
}

// --- At its start

// Items that he wears may fall off later, so room for them is requested now.
void CActor::PrecacheAssets() {
	ParseAttachedItems();
	CPhysicPool* pool = GetPhysicPool();
	// So may his gun, as long as the pool has room for it.
	const i32 gun = CPhysicPool::ClampType(m_nMainGunId);
	if (pool && gun != NO_PHYSIC_POOL &&
	    pool->GetType(gun).requested + pool->GetType(gun).m_nPreallocSize < pool->GetType(gun).m_nPoolSize) {
		pool->CheckPool(gun);
	}
	for (i32 slot = 0; m_pModel && slot < eAttSlotTotal; slot++) {
		const char* item = m_pModel->GetSlotItem(GetItemSlotName(slot));
		if (!item) {
			continue;
		}
		g_pWeaponMgr->PrecacheWeapon(item);
		const i32 type = pool ? pool->FindType(GetItemsTableEntryModel(item), ET_PHYSICITEM | ET_PHYSICFETISH) : NO_PHYSIC_POOL;
		if (type != NO_PHYSIC_POOL && !CPhysicPool::IsWeaponType(type)) {
			pool->CheckPool(type);
		}
	}
}
