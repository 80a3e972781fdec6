// Pistols: small clips, one shot for each press.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponPistol : public CWeaponStd {
public:
	CWeaponPistol(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath);
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_PISTOL; }
};

class CWeaponWalter final : public CWeaponPistol {
public:
	CWeaponWalter(CMonster* owner, bool hidden) : CWeaponPistol(owner, hidden, MOD_WALTER) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_WALTER; }
};

class CWeaponLuger final : public CWeaponPistol {
public:
	CWeaponLuger(CMonster* owner, bool hidden) : CWeaponPistol(owner, hidden, MOD_LUGER) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_LUGER; }
};

class CWeaponColt final : public CWeaponPistol {
public:
	CWeaponColt(CMonster* owner, bool hidden) : CWeaponPistol(owner, hidden, MOD_COLT) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_COLT; }
};
