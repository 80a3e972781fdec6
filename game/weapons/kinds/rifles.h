// Rifles: powerful and accurate, one shot for each press.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponRifle : public CWeaponStd {
public:
	CWeaponRifle(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath);
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_RIFLE; }
};

class CWeaponK98 : public CWeaponRifle {
public:
	CWeaponK98(CMonster* owner, bool hidden) : CWeaponRifle(owner, hidden, MOD_K98) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_K98; }
	u32 GetShotFlags() override { return ESF_FIREARM | ESF_TRACER_STYLE2; }
	bool HasAltModeAnimations() override { return true; }
};

class CWeaponSVT40 : public CWeaponRifle {
public:
	CWeaponSVT40(CMonster* owner, bool hidden) : CWeaponRifle(owner, hidden, MOD_SVT40) {}
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_SVT40; }
	u32 GetShotFlags() override { return ESF_FIREARM & ~ESF_TRACER_ALWAYS; }
	bool HasAltModeAnimations() override { return true; }
};

class CWeaponSVT40NoSniper final : public CWeaponSVT40 {
public:
	using CWeaponSVT40::CWeaponSVT40;
	i32 GetWeaponId() override { return EWI_SVT40_NO_SNIPER; }
};

// Its bullets explode if the parameters say so.
class CWeaponB41 final : public CWeaponRifle {
public:
	CWeaponB41(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_B41; }
	f32 GetSplashDamage() override { return m_fSplashDamage; }
	f32 GetSplashRadius() override { return m_fSplashRadius; }
	i32 GetHitEffect() override;
	i32 GetRicochetEffect() override;

	f32 m_fSplashDamage = 0;
	f32 m_fSplashRadius = 0;
};
