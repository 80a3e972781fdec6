// Empty hands, and what is worn instead of held.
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

protected:
	virtual void OnActivated() {}
	virtual void OnDeactivated() {}
};

// Enemies take who wears it for one of theirs. It is in no registry: who wants one makes it.
class CWeaponSpyCloth final : public CWeaponHands {
public:
	using CWeaponHands::CWeaponHands;
	i32 GetWeaponId() override { return EWI_TOTAL; }

protected:
	void OnActivated() override;
	void OnDeactivated() override;
};
