// Empty hands, and clothes that count as a weapon.
#pragma once

#include "game/weapons/standard_weapon.h"

// The weapon of a creature that holds none. It never fires.
class CWeaponHands : public CWeaponStd {
public:
	CWeaponHands(CMonster* owner, bool hidden);
	void ProcessParameters(CWeaponParameters& parameters) override;
	i32 GetWeaponType() override { return EWT_CUSTOM; }
	i32 GetWeaponId() override { return EWI_NONE; }
	void SetClipAmmoOrFill(i32 count) override {}
	void OnInput(u32 previousButtons, u32 buttons) override;

protected:
	virtual void OnActivated() {}
	virtual void OnDeactivated() {}
};

// Enemies mistake a creature that wears it for one of their own. It isn't registered, so make it directly.
class CWeaponSpyCloth final : public CWeaponHands {
public:
	using CWeaponHands::CWeaponHands;
	i32 GetWeaponId() override { return EWI_TOTAL; }

protected:
	void OnActivated() override;
	void OnDeactivated() override;
};
