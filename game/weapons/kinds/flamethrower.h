// The flamethrower.
#pragma once

#include "game/weapons/standard_weapon.h"

// Burns the fuel that its owner carries; nothing is ever loaded.
class CWeaponPhenix final : public CWeaponStd {
public:
	CWeaponPhenix(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_FLAMETHROWER; }
	i32 GetWeaponId() override { return EWI_PHENIX; }

	f32 m_fSplashDamage = 0;
	f32 m_fSplashRadius = 0;
	f32 m_fFlameSpeed = 0;
};
