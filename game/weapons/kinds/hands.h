// Empty hands.
#pragma once

#include "game/weapons/standard_weapon.h"

// What a creature holds when it holds no weapon. It never fires.
class CWeaponHands : public CWeaponStd {
public:
	CWeaponHands(CMonster* owner, bool hidden);
	void ProcessParameters(CWeaponParameters& parameters) override;
	i32 GetWeaponType() override { return EWT_CUSTOM; }
	i32 GetWeaponId() override { return EWI_NONE; }
	void SetClipAmmoOrFill(i32 count) override {}
	void OnInput(u32 previousButtons, u32 buttons) override;
};
