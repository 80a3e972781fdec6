// Rifles: powerful and accurate, one shot for each press.
#pragma once

#include "game/weapons/standard_weapon.h"

class CWeaponRifle : public CWeaponStd {
public:
	CWeaponRifle(CMonster* owner, bool hidden, const TGun& gun);
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_RIFLE; }
};

class CWeaponK98 : public CWeaponRifle {
public:
	CWeaponK98(CMonster* owner, bool hidden) : CWeaponRifle(owner, hidden, {EWI_K98, MOD_K98, AMMO_K98, 5}) {}
	u32 GetShotFlags() override { return ESF_FIREARM | ESF_TRACER_STYLE2; }
	bool HasAltModeAnimations() override { return true; }
};

class CWeaponSVT40 : public CWeaponRifle {
public:
	CWeaponSVT40(CMonster* owner, bool hidden) : CWeaponRifle(owner, hidden, {EWI_SVT40, MOD_SVT40, AMMO_SVT40}) {}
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
	f32 GetSplashDamage() override { return m_fSplashDamage; }
	f32 GetSplashRadius() override { return m_fSplashRadius; }
	i32 GetHitEffect() override;
	i32 GetRicochetEffect() override;

	f32 m_fSplashDamage = 0;
	f32 m_fSplashRadius = 0;
};
