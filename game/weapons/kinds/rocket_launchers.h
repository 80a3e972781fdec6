// The rocket launcher, and the gun that shoots ball lightnings.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponPanzershrek : public CWeaponStd {
public:
	CWeaponPanzershrek(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_ROCKETLAUNCHER; }
	i32 GetWeaponId() override { return EWI_PANZERSHREK; }

	f32 m_fSpeed = 0; // of the rocket
	f32 m_fSplashDamage = 0;
	f32 m_fSplashRadius = 0;
	f32 m_fGravityCoeff = 0;
	f32 m_fAccel = 0;
};

// Its missiles turn towards the weapon's target.
class CWeaponBallLightning final : public CWeaponPanzershrek {
public:
	using CWeaponPanzershrek::CWeaponPanzershrek;
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_BALLLIGHTNING; }

	f32 m_fAngleSpeed = 0; // how fast they turn
};
