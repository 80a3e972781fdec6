// Shotguns, which are loaded shell by shell.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponShotgun : public CWeaponStd {
public:
	CWeaponShotgun(CMonster* owner, bool hidden, const TGun& gun);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_RIFLE; }
	const char* GetAnimationName(i32 state) override;
	i32 GetOwnerAnimation(i32 normal) override;
	void StartReload() override;
	void DoFire(i32 mode, i32 count) override;

	i32 m_nBulletsCount = 10; // pellets of a shell
	u32 m_nReloadStep = 0;    // 0 none, 1 start, 2 inserting, 3 end, 4 break

protected:
	bool IsQuickRefire(u32 previousButtons, u32 buttons) override { return false; }
	void UpdateReloading(u32 buttons, bool isOver) override;

private:
	void StartReloadStep(u32 step);
	void InsertNextShell();
	bool InsertShell();
	void EndReload();
	void AddPellet(const TShotInfo& info, const QVec3& start, f32 spread);
};

class CWeaponIthaca37 final : public CWeaponShotgun {
public:
	CWeaponIthaca37(CMonster* owner, bool hidden) : CWeaponShotgun(owner, hidden, {EWI_ITHACA37, MOD_ITHACA37, AMMO_ITHACA37, 8}) {}
};
