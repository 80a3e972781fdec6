// The weapon from which all that shoot or throw derive.
#pragma once

#include "game/creatures/means_of_death.h"
#include "game/weapons/shot_info.h"
#include "game/weapons/weapon.h"

// Has one or two fire modes, and a clip for both that is loaded from what its owner carries.
//
// One more of its kind is a class in kinds/, where its base's file is the example, and a row in WEAPON_REGISTRATIONS.
class CWeaponStd : public CWeapon {
public:
	CWeaponStd(CMonster* owner, bool hidden);

	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;

	void SetClipAmmo(i32 count) override { SetClipAmmoForMode(count, -1); }
	i32 GetClipAmmo() override;
	f32 GetClipFilling() override;
	i32 GetAmmo() override { return GetAmmoCount(-1); }
	f32 GetAmmoFilling() override;
	f32 GetSpread() override { return m_fCurrentSpread; }
	f32 GetSwayForce() override { return m_ShotInfo[m_nFireMode].m_fSwayForce; }
	f32 GetSwayTime() override { return m_ShotInfo[m_nFireMode].m_fSwayTime; }
	i32 GetAmmoType(i32 mode) override;
	f32 GetProjectileSpeed(i32 mode) override;
	u32 GetNextActionTime() override { return m_nNextActionTimeMs; }
	i32 GetFireMode() override { return m_nFireMode; }
	bool IsAutomaticFire() override { return m_ShotInfo[m_nFireMode].m_nWaitForFireRequest == 0; }
	bool IsFireModeUsable(i32 mode) override;
	bool IsIdle() override { return m_dwState == EWST_READY || m_dwState == EWST_OUTOFAMMO; }
	bool IsFiring() override;
	bool IsOutOfAmmo() override { return GetAmmoCount(-1) == 0; }
	void OnInput(u32 previousButtons, u32 buttons) override;

	// --- Ammunition; the clip is the same for all modes ---
	virtual i32 GetFireModesCount() { return m_nFireModesCount; }
	virtual i32 GetOwnerAmmo(i32 type);
	virtual bool IsFireModeIndexUsable(i32 index) { return index < GetFireModesCount() && IsFireModeUsable(index + 1); }
	virtual i32 GetAmmoCount(i32 mode) { return m_nClip; }
	virtual void SetClipAmmoForMode(i32 count, i32 mode) { m_nClip = count; }
	virtual i32 GetClipCapacity(i32 mode) { return m_nClipCapacity; }

	// --- What its shots are ---
	virtual i32 GetMeansOfDeath() { return m_nMeansOfDeath; }
	virtual u32 GetShotFlags() { return ESF_FIREARM; }
	virtual f32 GetSplashDamage() { return 0.0f; }
	virtual f32 GetSplashRadius() { return 0.0f; }
	virtual i32 GetHitEffect();
	virtual i32 GetRicochetEffect();
	virtual bool HasAltModeAnimations() { return false; }

	u32 m_nPressedButtons = 0; // down now and not before
	u32 m_nHeldButtons = 0;    // down now and before
	i32 m_nFireMode = EWM_PRIMARY;
	f32 m_fCurrentSpread = 1; // degrees
	f32 m_fSpreadVelocity = 1;
	f32 m_fBurstStartTime = 0; // game clock, seconds
	i32 m_nSpreadFrame = -1;   // of the last change of the spread
	f32 m_fSpreadMultiplier = 1;
	f32 m_fAttackStartTime = 0; // game clock, seconds; 0 for none
	i32 m_nFireModesCount = 2;
	i32 m_nPendingFireMode = NO_FIRE_MODE;
	i32 m_nQuickRefireTime = -1; // game time, milliseconds; -1 for none
	bool m_bReleasedDuringRecharge = false;
	QVec3 m_vLastAimDirection;
	bool m_bAttackRequested = false;
	bool m_bReloadAfterModeChange = false;
	bool m_bForcedFire = false;
	bool m_bFreshPress = true;
	bool m_bReloadCheckPending = false;
	bool m_bScriptShotCallback = true;
	f32 m_fDeactivateStartDepth = 0;
	TShotInfo m_ShotInfo[2]; // by WeaponMode
	i32 m_nModeBeforeChange = EWM_PRIMARY;
	u32 m_nNextActionTimeMs;     // game time
	i32 m_nShotInCenterTime = 0; // game time, milliseconds, of the next such roll
	i32 m_nCriticalShotTime = 0; //
	i32 m_nMeansOfDeath = MOD_HAZARDOUS_ENVIRONMENT;

protected:
	static constexpr i32 NO_FIRE_MODE = 2;

	// --- For the built-in values of the kinds ---
	void SetAmmoType(i32 type) { m_ShotInfo[EWM_PRIMARY].m_nAmmoType = m_ShotInfo[EWM_SECONDARY].m_nAmmoType = type; }
	void SetSemiAutomatic() {
		m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest = m_ShotInfo[EWM_SECONDARY].m_nWaitForFireRequest = 1;
	}

	// --- For kinds that list their parameters anew: parts of the primary mode ---
	void ProcessSpread(CWeaponParameters& parameters);
	void ProcessKickTimes(CWeaponParameters& parameters);
};
