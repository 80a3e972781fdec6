// The medikit, a weapon that heals its owner.
#pragma once

#include "game/weapons/kinds/clipless_weapon.h"

// Each press uses one of the ampules that the owner carries. It isn't registered, so make it directly.
class CWeaponMedikit final : public CWeaponClipless {
public:
	explicit CWeaponMedikit(CMonster* owner);
	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CWeapon>(this, event, keep); }
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	void LoadAltAnimations(const char* parameterPath) override;

	i32 GetClipAmmo() override;
	f32 GetClipFilling() override;
	i32 GetAmmo() override { return GetClipAmmo(); }
	f32 GetAmmoFilling() override { return 1.0f; }
	i32 GetAmmoType(i32 mode) override;
	f32 GetDamage() override { return -m_fHealthPerAmpule; }
	i32 GetWeaponType() override { return EWT_MEDKIT; }
	bool CanStartAttack(i32 mode) override { return m_dwState == EWST_READY; }
	bool IsIdle() override { return m_dwState == EWST_READY || m_dwState == EWST_OUTOFAMMO; }
	void OnInput(u32 previousButtons, u32 buttons) override;

	f32 m_fShotTime = 0;        // of one use, seconds
	f32 m_fReloadTime = 0;      // unused, but saved
	f32 m_fRechargeTime = 0;    // until the next use, seconds
	f32 m_fHealthPerAmpule = 0; // share of the lost health that it restores, in per cent for an owner with 100

private:
	enum HealPhase : u32 {
		HEAL_STARTED,
		HEAL_DUE, // the animation has reached that moment
		HEAL_DONE
	};
	static const EventTable<CWeaponMedikit> s_Events;
	void EH_Fire(CEvent* event) { m_nHealPhase = HEAL_DUE; }

	f32 GetLostHealth();
	void StartUse();
	void Heal();
	void FinishAction() override;

	u32 m_nHealPhase = HEAL_STARTED;
};
