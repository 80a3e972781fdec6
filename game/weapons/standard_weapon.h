// The base class of all weapons that shoot or throw.
#pragma once

#include "game/core/means_of_death.h"
#include "game/weapons/shot_info.h"
#include "game/weapons/weapon.h"

class CStatisticsPage;

// What a gun differs in from others that work alike.
struct TGun {
	i32 id = EWI_TOTAL;
	i32 meansOfDeath = MOD_HAZARDOUS_ENVIRONMENT;
	i32 ammoType = AMMO_9MM;
	i32 clipCapacity = 30;
};

// Has one or two fire modes, and a clip for both that is loaded from what its owner carries.
//
// The owner passes his buttons on: a player with each command, so several times in a frame or not at all, and an AI soldier
// once in each of his updates. Pressing UB_FIRE fires in the present mode:
//
// READY -> CHARGING, if there is a charge time -> RECHARGING, until the next shot is possible -> READY
//
// UB_MODE changes the mode, which zooms, and UB_RELOAD loads. The states are in weapon_states.cpp, the shot is in
// weapon_firing.cpp, and its spread in weapon_spread.cpp.
//
// weapon.h tells what one more weapon takes. A class for it in kinds/ can follow the example of its base class there.
class CWeaponStd : public CWeapon {
public:
	CWeaponStd(CMonster* owner, bool hidden, const TGun& gun = {});

	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	bool ResetParameterFile() override;
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CWeapon>(this, event, keep); }

	void SetClipAmmo(i32 count) override { SetClipAmmoForMode(count, -1); }
	i32 GetClipAmmo() override;
	f32 GetClipFilling() override;
	i32 GetAmmo() override { return GetAmmoCount(-1); }
	f32 GetAmmoFilling() override;
	f32 GetSpread() override { return m_fCurrentSpread; }
	f32 GetSwayForce() override { return m_ShotInfo[m_nFireMode].m_fSwayForce; }
	f32 GetSwayTime() override { return m_ShotInfo[m_nFireMode].m_fSwayTime; }
	i32 GetWeaponId() override { return m_Gun.id; }
	i32 GetAmmoType(i32 mode) override;
	f32 GetProjectileSpeed(i32 mode) override { return mode == 1 || mode == 2 ? m_ShotInfo[mode - 1].m_fSpeedUp : -1.0f; }
	TMoment GetNextActionTime() override { return m_nNextActionTimeMs; }
	i32 GetFireMode() override { return m_nFireMode; }
	bool IsAutomaticFire() override { return m_ShotInfo[m_nFireMode].m_nWaitForFireRequest == 0; }
	bool IsFireModeUsable(i32 mode) override;
	bool CanStartAttack(i32 mode) override;
	bool IsIdle() override { return m_dwState == EWST_READY || m_dwState == EWST_OUTOFAMMO; }
	bool IsFiring() override { return m_dwState & (EWST_FIRING | EWST_FIRING_ALT | EWST_RECHARGING | EWST_CHARGING); }
	bool IsOutOfAmmo() override { return GetAmmoCount(-1) == 0; }

	// --- Use ---
	void OnInput(u32 previousButtons, u32 buttons) override;
	void Rest() override { m_fAttackStartTime = 0; } // no shots are missed in that time
	void Activate() override;
	void Deactivate() override;
	void StopAction() override;
	void Reset() override { ResetFireState(); }
	void ResetRuntimeState() override;
	// The change takes the time of the mode that ends. A change that nobody requested is followed by a reload if the clip
	// is empty.
	void SetFireMode(i32 mode, bool requested) override;
	const char* GetAnimationName(i32 state) override;
	void LoadAltAnimations(const char* parameterPath) override;
	i32 GetOwnerAnimation(i32 normal) override;
	void DumpStatistics() override;
	static void ClearAltAnimationCounts();

	// --- Ammunition; all modes share one clip ---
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

	// --- Actions ---
	// Fires, or begins to charge.
	virtual void RequestAttack();
	virtual void StartReload();
	// Returns to READY, or to OUTOFAMMO when the clip is empty.
	virtual void FinishAction();
	// Fires a volley: takes it from the clip and does everything except the shots themselves.
	virtual void Fire(i32 mode);
	// Shoots the shots of a volley, which are still in the clip.
	virtual void DoFire(i32 mode, i32 count);

	u32 m_nPressedButtons = 0; // pressed now, but not before
	u32 m_nHeldButtons = 0;    // pressed now and before
	i32 m_nFireMode = EWM_PRIMARY;
	f32 m_fCurrentSpread = 1; // degrees
	f32 m_fSpreadVelocity = 1;
	f64 m_fBurstStartTime = 0; // game clock, seconds
	i32 m_nSpreadFrame = -1;   // frame in which the spread last changed
	f32 m_fSpreadMultiplier = 1;
	f64 m_fAttackStartTime = 0; // game clock, seconds; 0 for none
	i32 m_nFireModesCount = 2;
	i32 m_nPendingFireMode = NO_FIRE_MODE;
	TMoment m_nQuickRefireTime = NEVER;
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
	TMoment m_nNextActionTimeMs;
	// Game times in milliseconds when chance decides again whether a shot goes straight to its target, or is critical.
	TMoment m_nShotInCenterTime;
	TMoment m_nCriticalShotTime;
	const TGun m_Gun;
	i32 m_nMeansOfDeath = m_Gun.meansOfDeath;

protected:
	static constexpr i32 NO_FIRE_MODE = 2;

	static constexpr u32 ATTACK_BUTTONS = 0x3; // UB_FIRE and UB_MODE

	// --- The steps of OnInput. Override one to change it for a kind ---
	virtual void UpdateState(u32 previousButtons, u32 buttons);
	virtual void NoteButtons(u32 previousButtons, u32 buttons);
	virtual bool NeedsFirstReload();
	virtual bool IsCharged(u32 previousButtons, u32 buttons, bool isOver) { return isOver || m_bForcedFire; }
	virtual void UpdateRecharging(u32 previousButtons, u32 buttons, bool isOver);
	virtual void UpdateReloading(u32 buttons, bool isOver);
	// Whether the weapon may fire early because the trigger was released and pressed again.
	virtual bool IsQuickRefire(u32 previousButtons, u32 buttons);
	virtual bool CanBreakReload() { return true; }
	// The limit of a volley that makes up for the shots missed in a long frame.
	virtual i32 GetMostShots() { return 10; }
	bool IsActionOver() const { return m_fNextActionTime < GetGameMoment(); }
	f32 GetShareLeft(f32 duration) const; // share that is left of the present action: 1 at its start, below 0 after its end
	void CompleteReload();
	void ResetFireState();

	// --- Parts of a shot ---
	i32 CountShots(const TShotInfo& info);
	virtual void OnVolley(i32 count) {}
	void StartShotCycle(i32 mode);
	void EndVolley();
	void ReportNoise(i32 alarm);
	static i32 RollRicochets();
	void GrowSpread(const TShotInfo& info);
	// The game time that many seconds from now, in milliseconds.
	static TMoment GetTimeIn(f32 seconds);

	// Whether the weapon's model is playing that animation. One that the model doesn't have is over at once.
	bool IsPlaying(const char* animation);

	// --- For the built-in values of each kind ---
	void SetAmmoType(i32 type) { m_ShotInfo[EWM_PRIMARY].m_nAmmoType = m_ShotInfo[EWM_SECONDARY].m_nAmmoType = type; }
	void SetSemiAutomatic() { m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest = m_ShotInfo[EWM_SECONDARY].m_nWaitForFireRequest = 1; }

	// Replaces ProcessParameters for cannons and rocket launchers, which have only the primary mode.
	void ProcessHeavyWeapon(CWeaponParameters& parameters, bool kicksAtRandom);

private:
	static const EventTable<CWeaponStd> s_Events;
	void EH_Fire(CEvent* event);

	void ProcessSpread(CWeaponParameters& parameters);
	void ProcessKickTimes(CWeaponParameters& parameters);

	void UpdateModeChange(bool isOver);
	void UpdateRaising(bool isOver);
	void UpdateLowering(bool isOver);
	void UpdateLowered();
	void UpdateReady(u32 previousButtons, u32 buttons);
	void UpdateOutOfAmmo(u32 buttons);
	void AltAttackRequested();
	void NextFireMode();
	void LowSetFireMode(i32 mode);
	void UpdateReadyState();
	void ReloadOrStop();
	void EndWithoutStock();

	void KickView(const TShotInfo& info);
	void ShakeCamera(const TShotInfo& info);
	bool RollJam();
	void AddShot(const TShotInfo& info, const QVec3& start);
	void RollHitChance(const TShotInfo& info, f32& spread, u32& flags);
	i32 GetTargetChance(const TShotInfo& info, const CEntity& target);
	f32 GetNoticeShare(const TShotInfo& info);
	i32 GetGlobalHitChance();
	void PrintShotRolls(CStatisticsPage& page);
	void PrintTarget(CStatisticsPage& page, CEntity& target);
	void PrintDamage(CStatisticsPage& page, CMonster* target);

	void UpdateSpread();
	f32 GetStanceFactor(const TShotInfo& info);
	void MoveSpread(const TShotInfo& info, f32 goal, f32 time);
};
