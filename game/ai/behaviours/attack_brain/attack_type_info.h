// One way in which a creature attacks with one of its weapons.
#pragma once

#include "game/ai/attack_types.h"
#include "game/creatures/monster_records.h"
#include "game/entities/entity_ref.h"
#include "game/weapons/weapon_ids.h"

class CMedia;
class CMonster;

constexpr bool IsMeleeAttack(i32 type) {
	return type == EAT_MELEE || type == EAT_POWERMELEE || type == EAT_BUTTOFWEAPON;
}
constexpr bool IsBulletAttack(i32 type) {
	return type >= EAT_PISTOL && type <= EAT_MACHINEGUN;
}

// A set of fire modes as some bits of a word. Mode 1 has the lowest.
struct FireModeBits {
	u32 mode1;

	constexpr u32 Of(i32 mode) const { return mode >= 1 && mode <= 3 ? mode1 << (mode - 1) : 0; }
	constexpr u32 All() const { return mode1 * 7; }
	// 0 without one.
	constexpr i32 Lowest(u32 word) const { return word & mode1 ? 1 : word & mode1 << 1 ? 2 : word & mode1 << 2 ? 3 : 0; }
};

inline constexpr FireModeBits WeaponModeBits = {0x1000}; // bits of CAttackBrainSafer::m_anWeaponModes

// The fire modes are part of m_dwRecordFlags.
enum AttackRecordFlags : u32 { ARF_INITIALIZED = 0x8, ARF_MODE_CONFIRMED = 0x80000 };

class CAttackTypeInfo {
public:
	struct Modes {
		i32 fire = 1;       // 1 to 3
		i32 change = 0;     // to ask for when the weapon must change its mode; 0 for none
		i32 attack = 1;     // for the owner's command, 1 to 3
		i32 forgotten = -1; // the one that the weapon is no longer believed to be in after a shot; 0 all, -1 none
		i32 checks = 0;     // how many checks until the weapon is assumed to be in its mode
	};

	// False for modes that don't exist.
	bool Init(i32 type, i32 weapon, const Modes& modes);
	// Whether the creature could attack so now.
	bool IsReady(CMonster& owner) const;
	void Archive(CMedia& media);

	i32 GetFireMode() const { return FIRE.Lowest(m_dwRecordFlags); }
	i32 GetSwitchMode() const { return CHANGE.Lowest(m_dwRecordFlags); }
	i32 GetAttackMode() const { return ATTACK.Lowest(m_dwRecordFlags); }
	i32 GetResetMode() const;

	// The weapon's word of CAttackBrainSafer::m_anWeaponModes goes along.
	bool CheckModeConfirmed(u32 weaponModes);
	bool RequestMode(u32& weaponModes);
	void OnShot(u32& weaponModes);

	// Seconds and AI times.
	f32 m_fShotDelay = 0; // between two shots
	f32 m_fSelectTime = -60;
	f32 m_fDeselectTime = -60;
	f32 m_fShotTime = -60;
	i32 m_nShots = 0;
	i32 m_nShotsSinceSelect = 0;
	u32 m_nModeChecks = 0;
	u32 m_nModeCheckCount = 0;
	i32 m_eAttackType = EAT_UNDEFINED;
	i32 m_nWeaponId = EWI_TOTAL;
	u32 m_dwRecordFlags = 0;
	f32 m_fNearDistance = 3500; // nearer is too near; of melee types the reach
	f32 m_fFarDistance = 15000;
	f32 m_fMaxDistance = 36000; // longest distance of a throw
	f32 m_fMinDistance = 12000;

private:
	static constexpr FireModeBits FIRE = {0x1}, CHANGE = {0x10}, ATTACK = {0x100}, FORGOTTEN = {0x10000};
};
