// Shotguns, which are loaded shell by shell.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponShotgun : public CWeaponStd {
public:
	CWeaponShotgun(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_RIFLE; }

	i32 m_nBulletsCount = 10; // pellets of a shell
	u32 m_nReloadStep = 0;    // 0 none, 1 start, 2 inserting, 3 end, 4 break
};

class CWeaponIthaca37 final : public CWeaponShotgun {
public:
	CWeaponIthaca37(CMonster* owner, bool hidden) : CWeaponShotgun(owner, hidden, MOD_ITHACA37) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_ITHACA37; }
};
