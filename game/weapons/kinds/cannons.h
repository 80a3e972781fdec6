// The guns of vehicles.
#pragma once

#include "game/weapons/standard_weapon.h"

// Hits at once. The kind of ground decides what the explosion looks like.
class CWeaponCannon : public CWeaponStd {
public:
	CWeaponCannon(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_CANNON; }
	i32 GetWeaponId() override { return EWI_CANNON; }
	void SetClipAmmoOrFill(i32 count) override {}
	void Deactivate() override;
	void DoFire(i32 mode, i32 count) override;

	// The built-in effect for a kind of ground.
	virtual const char* GetDefaultEffectName(i32 surface);

	i32 m_nCommonEffectId = -1;
	i32 m_nSandEffectId = -1;

protected:
	bool NeedsFirstReload() override { return m_bAutoReload && GetAmmoCount(EWM_PRIMARY) == 0; }
	bool IsQuickRefire(u32 previousButtons, u32 buttons) override { return false; }
	bool CanBreakReload() override { return false; }

	static constexpr i32 SURFACE_SAND = 1;
	static constexpr i32 SURFACE_COMMON = 3; // stands for all other surfaces

private:
	void OnShotImpact(const QVec3& at, const QVec3& direction);
	void ProcessEffect(CWeaponParameters& parameters, const char* name, i32& effect, i32 surface);
};

class CWeaponCannonLight final : public CWeaponCannon {
public:
	using CWeaponCannon::CWeaponCannon;
	i32 GetWeaponId() override { return EWI_CANNON_LIGHT; }
	const char* GetDefaultEffectName(i32 surface) override { return "grenade_explode"; }
};
