// The registry of weapons and ammunition.
#pragma once

#include "engine/game_export.h"
#include "game/core/events/event_table.h"
#include "game/core/events/evt_target.h"
#include "game/core/parties.h"
#include "game/weapons/ammo_types.h"

class CEntity;
class CMonster;
class CWeapon;
struct TWeaponRegistration;

// There is one, g_pWeaponMgr, from InitGame to ShutdownGame, and its records never change during that time. For a weapon id
// that isn't registered its functions return null, EWT_NONE, EWS_NONE, -1 and the like.
class CWeaponManager final : public IWeaponManager, public CEvtTarget {
public:
	CWeaponManager();
	~CWeaponManager() override;

	// Registers the ammunition and the weapons.
	void Initialize();

	i32 GetWeaponCount() override;
	const TWeaponRecord* GetWeaponRecordByIndex(i32 index) override;
	i32 GetWeaponAmmoCount(i32 weapon) override;
	const TAmmoRecord* GetWeaponAmmoRecord(i32 weapon, i32 index) override;
	const TWeaponRecord* FindWeaponRecordByType(i32 type) override;
	const TWeaponRecord* FindWeaponRecordByTypeName(const char* name) override;
	const TWeaponRecord* GetWeaponRecord(i32 weapon) override;
	const TWeaponRecord* FindWeaponRecordByName(const char* name) override { return GetWeaponRecord(GetWeaponIdByName(name)); }
	bool IsNonPlayerWeapon(i32 weapon) override;
	const char* GetWeaponTypeName(i32 type) override;
	const char* GetWeaponTagName(i32 weapon) override;
	i32 GetWeaponTypeByName(const char* name) override;
	i32 GetWeaponType(i32 weapon) override;
	const char* GetFireTagName(i32 weapon) override;
	const char* GetWeaponName(i32 weapon) override { return GetWeaponNameById(weapon); }
	i32 GetWeaponIdByName(const char* name) override { return FindWeaponId(name); }
	i32 GetModelIndex(i32 weapon) override { return weapon >= 0 && weapon < EWI_TOTAL ? m_nModels[weapon] : -1; }
	i32 GetFullModelIndex(i32 weapon) override { return weapon >= 0 && weapon < EWI_TOTAL ? m_nFullModels[weapon] : -1; }
	void PrecacheWeaponModels(i32 weapon) override;
	const char* GetAmmoName(i32 ammo) override;
	i32 GetAmmoTypeByName(const char* name) override;
	const TAmmoRecord* GetAmmoRecord(i32 ammo) override;
	const TAmmoRecord* FindAmmoRecordByName(const char* name) override;
	const char* GetAmmoHelpKey(i32 ammo) override;
	i32 GetWeaponAmmoType(i32 weapon, i32 index) override;
	i32 GetWeaponSlot(i32 weapon) override;

	// Precaches the weapon of an item whose name is "weapon$" followed by the weapon's name. False for other items.
	bool PrecacheWeapon(const char* item);
	bool IsWeaponPrecached(i32 weapon);
	// Forgets the models and the hit chances of the last level.
	void ResetLevelState();
	// The weapon belongs to the owner, who deletes it with DeleteObject. Null for an id that isn't registered. Without a
	// path the weapon finds its parameter file itself.
	CWeapon* CreateWeapon(i32 weapon, CMonster* owner, bool hidden, const char* parameterPath);
	u32 GetWeaponCode(i32 weapon);
	// The weapon that comes with a kind of ammunition, or EWI_TOTAL.
	i32 GetAmmoWeaponId(i32 ammo);
	i32 GetFireEffectId(i32 weapon);
	i32 GetEjectBrassEffect(i32 weapon);

	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch(this, event, keep); }

	// In per cent, for each party of the shooter.
	f32 m_HitChances[EAP_COUNT][EWI_TOTAL] = {};

private:
	void RegisterAmmoType(const TAmmoRecord& record);
	void RegisterAmmoTypes();
	void RegisterWeapon(const TWeaponRegistration& row);

	void EH_PrecacheSound(CEvent* event);

	static const EventTable<CWeaponManager> s_Events;

	TAmmoRecord m_Ammo[AMMO_TOTAL];
	TWeaponRecord m_Weapons[EWI_TOTAL]; // a weapon is registered when its record's id is its index
	i32 m_nModels[EWI_TOTAL];           // of the host, -1 for none
	i32 m_nFullModels[EWI_TOTAL];
};

extern CWeaponManager* g_pWeaponMgr;

// The flame at the muzzle, and the case that flies out.
void ShowWeaponFire(CEntity& owner, i32 weapon);
