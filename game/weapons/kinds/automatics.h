// Submachine guns and machine guns.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponAutomatic : public CWeaponStd {
public:
	CWeaponAutomatic(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath);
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
	CWeaponMP40(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_MP40) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_MP40; }
};

class CWeaponStG44 final : public CWeaponAutomatic {
public:
	CWeaponStG44(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_STG44) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_STG44; }
};

class CWeaponFG42 final : public CWeaponAutomatic {
public:
	CWeaponFG42(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_FG42) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_FG42; }
};

class CWeaponPPSH final : public CWeaponAutomatic {
public:
	CWeaponPPSH(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_PPSH) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_PPSH; }
};

class CWeaponThompson final : public CWeaponAutomatic {
public:
	CWeaponThompson(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_THOMPSON) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_THOMPSON; }
};

class CWeaponMG42 final : public CWeaponAutomatic {
public:
	CWeaponMG42(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_MG42) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_MG42; }
	u32 GetShotFlags() override { return ESF_FIREARM | ESF_TRACER_STYLE1; }
};

class CWeaponMGDP final : public CWeaponAutomatic {
public:
	CWeaponMGDP(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_MGDP) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_MGDP; }
};

class CWeaponBigGun final : public CWeaponAutomatic {
public:
	CWeaponBigGun(CMonster* owner, bool hidden) : CWeaponAutomatic(owner, hidden, MOD_BIGGUN) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_BIGGUN; }
	u32 GetShotFlags() override { return ESF_FIREARM | ESF_TRACER_STYLE1 | ESF_HEAVY_PUSH; }
};
