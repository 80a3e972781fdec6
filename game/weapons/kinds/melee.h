// Fists, clubs and the butt of a gun.
#pragma once

#include "game/weapons/kinds/clipless_weapon.h"

// A press starts a swing, whose animation triggers the strike.
class CWeaponMelee : public CWeaponClipless {
public:
	CWeaponMelee(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ArchiveMoment(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetClipAmmo() override { return -1; } // it needs no ammunition
	f32 GetClipFilling() override { return 1.0f; }
	i32 GetAmmo() override { return -1; }
	f32 GetAmmoFilling() override { return 1.0f; }
	i32 GetAmmoType(i32 mode) override;
	f32 GetMaxDist(i32 mode) override { return m_fMaxDist + GetLongReach(); }
	// The average measured so far: seconds from a swing to its strike, and how far the owner moves in that time.
	f32 GetAttackDuration(i32 mode) override;
	f32 GetAttackMoveDistance(i32 mode) override;
	i32 GetWeaponType() override { return EWT_MELEE; }
	bool IsMelee() override { return true; }
	bool IsAutomaticFire() override { return true; }
	bool IsFireModeUsable(i32 mode) override { return true; }
	bool CanStartAttack(i32 mode) override;
	bool IsIdle() override { return m_dwState == EWST_READY; }
	bool IsFiring() override { return m_dwState & (EWST_FIRING | EWST_FIRING_ALT | EWST_RECHARGING); }
	void EndAttack() override { m_bAttackEnded = true; }
	bool IsAttackFinished() override { return !(m_dwState & (EWST_FIRING | EWST_FIRING_ALT)); }
	bool ProcessEvent(CEvent* event, bool keep) override { return s_Events.Dispatch<CWeapon>(this, event, keep); }
	void ResetRuntimeState() override;
	void LoadAltAnimations(const char* parameterPath) override;
	void OnInput(u32 previousButtons, u32 buttons) override;
	void StopAction() override { FinishAction(); }
	i32 GetWeaponId() override { return EWI_MELEE; }

	f32 m_fDmgSpanPrimary = 0; // a strike does m_fDamage plus or minus up to this
	f32 m_fKickPrimary = 0;    // how hard it pushes what it hits
	f32 m_fROFPrimary = 0;     // seconds from a swing to the next
	f32 m_fDamageDist = 0;     // reach
	f32 m_fFireDelay = 0;      // minimum length of a swing in seconds
	bool m_bIsElectroShock = false;
	i32 m_nFullShock = 0; // if not 0, a strike shakes the creature that it hits

private:
	static const EventTable<CWeaponMelee> s_Events;
	void EH_Fire(CEvent* event);
	void EH_StopAction(CEvent* event) { m_bAttackEnded = true; }

	void PutAway();
	void FinishAction() override;
	void StartSwing();
	void UpdateSwing(bool isPressed);
	void Strike();
	void MeasureStrike();
	f32 GetLongReach() const;
	f32 RollDamage();

	bool m_bAttackEnded = false;
	bool m_bStrikeRequested = false;
	bool m_bLongAttack = false;   // an actor attacks a player
	TMoment m_nSwingTime = NEVER; // when the measured swing began
	QVec3 m_vSwingStart;          // where its owner was then
	u32 m_nStrikes = 0;           // number of measured strikes, and the sums of their times and distances
	u32 m_nStrikeTime = 0;        // milliseconds
	f32 m_fStrikeMovement = 0;
};

class CWeaponBludgeon final : public CWeaponMelee {
public:
	using CWeaponMelee::CWeaponMelee;
	i32 GetWeaponId() override { return EWI_BLUDGEON; }
};

class CWeaponButtOfWeapon final : public CWeaponMelee {
public:
	using CWeaponMelee::CWeaponMelee;
	i32 GetWeaponId() override { return EWI_BUTTOFWEAPON; }
};
