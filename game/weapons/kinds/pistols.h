// Pistols: small clips, one shot for each press.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponPistol : public CWeaponStd {
public:
	CWeaponPistol(CMonster* owner, bool hidden, const TGun& gun);
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_PISTOL; }
};

class CWeaponWalter final : public CWeaponPistol {
public:
	CWeaponWalter(CMonster* owner, bool hidden) : CWeaponPistol(owner, hidden, {EWI_WALTER, MOD_WALTER, AMMO_WALTER, 8}) {}
};

class CWeaponLuger final : public CWeaponPistol {
public:
	CWeaponLuger(CMonster* owner, bool hidden) : CWeaponPistol(owner, hidden, {EWI_LUGER, MOD_LUGER, AMMO_9MM, 7}) {}
};

class CWeaponColt final : public CWeaponPistol {
public:
	CWeaponColt(CMonster* owner, bool hidden) : CWeaponPistol(owner, hidden, {EWI_COLT, MOD_COLT, AMMO_COLT, 7}) {}
};
