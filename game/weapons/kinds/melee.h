// Fists, clubs and the butt of a gun.
#pragma once

#include "game/weapons/weapon.h"

// A press starts a swing, and the swing's animation strikes.
class CWeaponMelee : public CWeapon {
public:
	CWeaponMelee(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	void SetClipAmmo(i32 count) override {}
	void SetClipAmmoOrFill(i32 count) override {}
	i32 GetClipAmmo() override { return -1; } // needs none
	f32 GetClipFilling() override { return 1.0f; }
	i32 GetAmmo() override { return -1; }
	f32 GetAmmoFilling() override { return 1.0f; }
	i32 GetAmmoType(i32 mode) override;
	i32 GetWeaponType() override { return EWT_MELEE; }
	bool IsMelee() override { return true; }
	bool IsAutomaticFire() override { return true; }
	bool IsFireModeUsable(i32 mode) override { return true; }
	void OnInput(u32 previousButtons, u32 buttons) override;
	i32 GetWeaponId() override { return EWI_MELEE; }

	f32 m_fDmgSpanPrimary = 0; // a strike does m_fDamage, more or less by this
	f32 m_fKickPrimary = 0;    // push of what is hit
	f32 m_fROFPrimary = 0;     // seconds from a swing to the next
	f32 m_fDamageDist = 0;     // reach
	f32 m_fFireDelay = 0;      // seconds that a swing takes at least
	bool m_bIsElectroShock = false;
	i32 m_nFullShock = 0; // not 0: shakes whom it hits
};

class CWeaponBludgeon final : public CWeaponMelee {
public:
	using CWeaponMelee::CWeaponMelee;
	i32 GetWeaponId() override { return EWI_BLUDGEON; }
};

class CWeaponButtOfWeapon final : public CWeaponMelee {
public:
	using CWeaponMelee::CWeaponMelee;
	i32 GetWeaponId() override { return EWI_BUTTOFWEAPON; }
};
