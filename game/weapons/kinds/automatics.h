// Submachine guns and machine guns.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponAutomatic : public CWeaponStd {
public:
	CWeaponAutomatic(CMonster* owner, bool hidden, const TGun& gun);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_MGUN; }

	// Unused, but kept because files and saves hold them.
	f32 m_fScareMinDistance = 6000;
	f32 m_fScareDistance = 2000;
	f32 m_fScareSpreadRadius = 1000;
	i32 m_nScareChance = 100;
};

class CWeaponMP40 final : public CWeaponAutomatic {
public:
	CWeaponMP40(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_MP40, MOD_MP40, AMMO_9MM, 32}) {}
};

class CWeaponStG44 final : public CWeaponAutomatic {
public:
	CWeaponStG44(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_STG44, MOD_STG44, AMMO_STG44}) {}
	void ResetParameters() override;
};

class CWeaponFG42 final : public CWeaponAutomatic {
public:
	CWeaponFG42(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_FG42, MOD_FG42, AMMO_FG42}) {}
};

class CWeaponPPSH final : public CWeaponAutomatic {
public:
	CWeaponPPSH(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_PPSH, MOD_PPSH, AMMO_PPSH, 71}) {}
};

class CWeaponThompson final : public CWeaponAutomatic {
public:
	CWeaponThompson(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_THOMPSON, MOD_THOMPSON, AMMO_THOMPSON, 32}) {}
};

class CWeaponMG42 final : public CWeaponAutomatic {
public:
	CWeaponMG42(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_MG42, MOD_MG42, AMMO_MG42}) {}
	u32 GetShotFlags() override { return ESF_FIREARM | ESF_TRACER_STYLE1; }
};

class CWeaponMGDP final : public CWeaponAutomatic {
public:
	CWeaponMGDP(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_MGDP, MOD_MGDP, AMMO_DEGTEREV, 32}) {}
};

class CWeaponBigGun final : public CWeaponAutomatic {
public:
	CWeaponBigGun(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, {EWI_BIGGUN, MOD_BIGGUN, AMMO_MG42}) {}
	u32 GetShotFlags() override { return ESF_FIREARM | ESF_TRACER_STYLE1 | ESF_HEAVY_PUSH; }
};
