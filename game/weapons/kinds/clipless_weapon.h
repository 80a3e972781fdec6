// What the medikit and weapons for striking have in common.
#pragma once

#include "game/weapons/weapon.h"

// Has no clip. It is raised and lowered; what it does in between is up to the kind.
class CWeaponClipless : public CWeapon {
public:
	using CWeapon::CWeapon;
	void SetClipAmmo(i32 count) override {}
	void SetClipAmmoOrFill(i32 count) override {}
	void Activate() override { SetState(EWST_ACTIVATING, m_fActivatingTime); }
	void Deactivate() override { SetState(EWST_DEACTIVATING, m_fDeactivatingTime); }

protected:
	// For so many seconds.
	void SetState(EWeaponState state, f32 seconds);
	f32 GetTimeLeft() const; // of the state, seconds; below 0 after its end
	// A frame of the states in which it is on its way up or down, or put away. Other states it leaves alone.
	void UpdateRaising();
	// It can be used again.
	virtual void FinishAction() = 0;
};
