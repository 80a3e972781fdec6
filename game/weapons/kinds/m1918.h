// The automatic rifle M1918.
#pragma once

#include "game/weapons/kinds/rifles.h"

// Fires bursts of three while the trigger is held, with a pause between them.
class CWeaponM1918 final : public CWeaponRifle {
public:
	CWeaponM1918(CMonster* owner, bool hidden) : CWeaponRifle(owner, hidden, {EWI_M1918, MOD_M1918, AMMO_M1918, 20}) {}
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;

	u32 m_nBurstShots = 0;            // since the trigger was released or the last pause began
	f32 m_fDelayBeforeRepeatFire = 1; // seconds; 0 for no bursts
	f64 m_fRepeatFireTime = 0;        // game clock in seconds when the pause ends; 0 for none

protected:
	void NoteButtons(u32 previousButtons, u32 buttons) override;
	bool NeedsFirstReload() override { return false; }
	bool IsQuickRefire(u32 previousButtons, u32 buttons) override { return false; }
	void UpdateRecharging(u32 previousButtons, u32 buttons, bool isOver) override;
	bool CanBreakReload() override { return false; }
	i32 GetMostShots() override { return BURST; }
	void OnVolley(i32 count) override;

private:
	static constexpr i32 BURST = 3;
};
