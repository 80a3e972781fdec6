// The medikit: a weapon against its owner's wounds.
#pragma once

#include "game/weapons/kinds/clipless_weapon.h"

// A press uses one of the ampules that its owner carries. It is in no registry: who wants one makes it.
class CWeaponMedikit final : public CWeaponClipless {
public:
	explicit CWeaponMedikit(CMonster* owner);
	void Archive(CMedia& media) override;
	bool ProcessEvent(CEvent* event, bool keep) override;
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
	f32 m_fReloadTime = 0;      // only kept
	f32 m_fRechargeTime = 0;    // until the next use, seconds
	f32 m_fHealthPerAmpule = 0; // share of the lost health that comes back, in per cent if the owner has 100

private:
	enum HealPhase : u32 {
		HEAL_STARTED,
		HEAL_DUE, // the animation has come to it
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
