// What the medikit and melee weapons have in common.
#pragma once

#include "game/weapons/weapon.h"

// A weapon without a clip, which is raised and lowered. Each kind decides what happens in between.
class CWeaponClipless : public CWeapon {
public:
	using CWeapon::CWeapon;
	void SetClipAmmo(i32 count) override {}
	void SetClipAmmoOrFill(i32 count) override {}
	void Activate() override { SetState(EWST_ACTIVATING, m_fActivatingTime); }
	void Deactivate() override { SetState(EWST_DEACTIVATING, m_fDeactivatingTime); }

protected:
	// Enters the state for that many seconds.
	void SetState(EWeaponState state, f32 seconds);
	f32 GetTimeLeft() const; // seconds until the state ends; below 0 afterwards
	// Runs a frame of the states in which the weapon is raised, lowered or put away. Ignores other states.
	void UpdateRaising();
	// Makes the weapon ready for its next use.
	virtual void FinishAction() = 0;
};
