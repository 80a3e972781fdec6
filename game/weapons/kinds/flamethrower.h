// The flamethrower.
#pragma once

#include "game/weapons/standard_weapon.h"

// Burns the fuel that its owner carries, so nothing is ever loaded. The clip always counts as full, so that nobody finds it
// empty.
class CWeaponPhenix final : public CWeaponStd {
public:
	CWeaponPhenix(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_FLAMETHROWER; }
	i32 GetWeaponId() override { return EWI_PHENIX; }
	bool ProcessEvent(CEvent* event, bool keep) override;
	const char* GetAnimationName(i32 state) override;
	bool HasAmmo() override { return GetClipAmmo() != 0; }
	bool IsFireModeUsable(i32 mode) override { return HasAmmo() && CWeaponStd::IsFireModeUsable(mode); }
	void SetClipAmmoOrFill(i32 count) override {}
	void OnInput(u32 previousButtons, u32 buttons) override;
	void FillStatusRecord(TWeaponStatusRecord& record) override;
	bool GiveItemAmmo(CAIItemInfo& item, CEntity* receiver, i32 part) override;
	void FillClipFromItem(CAIItemInfo& item, CEntity* receiver, i32 part) override { GiveItemAmmo(item, receiver, part); }
	i32 GetModeAmmo(i32 mode) override { return 0; }
	void StartReload() override {}
	void Fire(i32 mode) override;
	void DoFire(i32 mode, i32 count) override;

	f32 m_fSplashDamage = 0;
	f32 m_fSplashRadius = 0;
	f32 m_fFlameSpeed = 0;

protected:
	i32 GetMostShots() override { return 5; }
};
