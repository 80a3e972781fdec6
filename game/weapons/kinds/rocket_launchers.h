// The rocket launcher, and the gun that shoots ball lightnings.
#pragma once

#include "game/weapons/shots/launch.h"
#include "game/weapons/standard_weapon.h"

class CWeaponPanzershrek : public CWeaponStd {
public:
	CWeaponPanzershrek(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_ROCKETLAUNCHER; }
	i32 GetWeaponId() override { return EWI_PANZERSHREK; }
	const char* GetAnimationName(i32 state) override;
	f32 GetProjectileGravity(i32 mode) override;
	f32 GetProjectileSpeed(i32 mode) override { return m_fSpeed; }
	bool IsReloading() override { return false; }
	bool IsOutOfAmmo() override { return false; }
	void SetClipAmmoOrFill(i32 count) override {}
	void Deactivate() override;
	void DoFire(i32 mode, i32 count) override;

	f32 m_fSpeed = 0; // of the rocket
	f32 m_fSplashDamage = 0;
	f32 m_fSplashRadius = 0;
	f32 m_fGravityCoeff = 0; // share of the level's gravity that pulls the rocket down
	f32 m_fAccel = 0;

protected:
	void UpdateState(u32 previousButtons, u32 buttons) override;
	bool NeedsFirstReload() override { return false; }
	bool IsQuickRefire(u32 previousButtons, u32 buttons) override { return false; }
	bool CanBreakReload() override { return false; }
	// Returns the index of the missile, or NO_ENTITY.
	virtual i32 Launch(const QVec3& start, const QVec3& direction);
	TRocketLaunch GetLaunch(const QVec3& start, const QVec3& direction) const;
};

// Its missiles turn towards the weapon's target.
class CWeaponBallLightning final : public CWeaponPanzershrek {
public:
	using CWeaponPanzershrek::CWeaponPanzershrek;
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_BALLLIGHTNING; }
	f32 GetProjectileGravity(i32 mode) override { return 0; } // they don't fall

	f32 m_fAngleSpeed = 0; // how fast the missiles turn

protected:
	i32 Launch(const QVec3& start, const QVec3& direction) override;
};
