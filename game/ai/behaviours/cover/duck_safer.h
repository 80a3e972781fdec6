// "ducksafer [noexit]": fights from the low cover at which he stands, and never leaves its node.
//
// The tactic of the cover tells how: ducked with a trick, over the top of the cover, or standing; with his gun, grenades,
// or both. Alarms and grenades make him hide. With "noexit" he stays even when the place is no longer any use.
// duck_safer.cpp contains his frame and his reactions to alarms, duck_safer_states.cpp what he does in each state and when
// he changes it.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/core/bits.h"

class CTAIBDuckSafer : public CTAIBaseBehavior {
public:
	CTAIBDuckSafer();
	bool SubCondition_CTAIBFleeFromProjectile(u32 permission) override { return m_dwDuckFlags & DSF_FLEE; }
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override;
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	f32* GetTimeToSave() override { return &m_fTrickCheckTime; }
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	void OnSubBehaviorStart() override;
	bool ProcessScriptEvent(const CLuaSMEvent& event) override;

private:
	// Files hold the numbers of all three.
	enum State : u32 {
		DUCK_GUN, // fires over the cover
		DUCK_GRENADE,
		STAND_GUN,
		STAND_GRENADE,
		HIDE,
		FIRE_AND_HIDE, // fires for a moment while he hides
		RELOADING,
		TURN_TO_ALARM,
		STATE_COUNT // before Begin
	};
	enum Mode : u32 {
		DSM_DUCK = 0x1,
		DSM_STAND = 0x2,
		DSM_GUN = 0x4,
		DSM_GRENADE = 0x8,
		DSM_HIDE = 0x10,
		DSM_DUCK_GUN = 0x20, // combinations from here on
		DSM_DUCK_GRENADE = 0x40,
		DSM_STAND_GUN = 0x80,
		DSM_STAND_GRENADE = 0x100
	};
	enum DuckFlags : u32 {
		DSF_ALARM_HIDE = 0x1, // these three in this frame
		DSF_GRENADE_HIDE = 0x2,
		DSF_ALARM_POINT = 0x4,
		DSF_ENDED = 0x8,
		DSF_THROWN = 0x10,
		DSF_FROM_GRENADE = 0x20, // the last state was DUCK_GRENADE
		DSF_FLEE = 0x40,
		DSF_NO_EXIT = 0x80,
		DSF_FACES_AWAY = 0x100, // turns from his enemy towards an alarm
		DSF_RUSH_FOUGHT = 0x200,
		DSF_LINE_BLOCKED = 0x400
	};

	bool HasMode(u32 mode) const { return m_dwModes & mode; }
	bool HasFlag(u32 flag) const { return m_dwDuckFlags & flag; }
	void SetFlag(u32 flag, bool on) { SetBits(m_dwDuckFlags, flag, on); }

	// --- His place and his frame (duck_safer.cpp) ---
	i32 FindTactic() const;
	bool SetModes(u32 tacticFlags);
	void MarkTacticTaken(f32 seconds);
	bool GiveUp(u32 result, f32 seconds);
	void TakeFirstState(f32 filling);
	void LookAt(const CEntity* target);
	void FollowDistance();
	void StandIfLimping();
	bool KeepTactic();
	void CheckGrenade();
	bool IsCoveredFrom(const QVec3& point) const;
	bool ReactToAlarm();
	bool ReactToDamage(bool isFromEnemy);
	void HideFor(f32 seconds);

	// --- The states (duck_safer_states.cpp) ---
	f32 GetStateTime() const;
	f32 GetHidingLeft() const; // below 0 when he needn't hide
	f32 GetFilling() const;
	State GetDuckState() const { return HasMode(DSM_GUN) ? DUCK_GUN : DUCK_GRENADE; }
	State GetStandState() const { return HasMode(DSM_GUN) ? STAND_GUN : STAND_GRENADE; }
	bool IsStanding() const { return m_eState == STAND_GUN || m_eState == STAND_GRENADE; }
	bool WantsToHide() const { return HasMode(DSM_HIDE) && HasFlag(DSF_ALARM_HIDE | DSF_GRENADE_HIDE); }
	QVec3 GetEnemyPoint() const;
	bool IsTrickLineBlocked();
	bool PrefersDucked();
	bool CanFireBriefly();
	void SetState(State state);
	bool HasThrownAll() const;
	bool UpdateState();
	bool LeaveDuckGun();
	bool CountBlockedLine();
	void LeaveDuckGrenade();
	void LeaveStanding();
	void LeaveHide();
	void LeaveFireAndHide();
	bool LeaveReloading();
	void GoOnAfterReload();
	void LeaveTurning();
	bool CheckLostEnemy();
	bool CheckLineOfFire();
	void PerformState();
	void FightStanding();
	void ThrowFromCover();
	void FireOverCover();
	void FaceAlarm();

	f32 m_fHideUntil = 0;
	f32 m_fLostEnemyTime = -1; // when he gives up an enemy who is out of sight; below 0 the timer isn't running
	f32 m_fBlockCountTime = -1;
	f32 m_fTrickCheckTime = 0;
	u32 m_nFriendBlock = 0; // how often in a row he couldn't shoot
	f32 m_fMeleeCheckTime = 0;
	QVec3 m_vAlarmPoint;
	bool m_bAttackTrick = false; // he is in the pose and may fire, or his throw has begun
	State m_eState = STATE_COUNT;
	u32 m_dwModes = 0;
	u32 m_dwStartModes = 0;
	u32 m_dwDuckFlags = 0;
	i32 m_nTactic = -1; // tactic of the node
	TNavNode* m_pSaferNode = nullptr;
	f32 m_afStateTime[STATE_COUNT]; // when he came into each
	i32 m_nAnimTrick;
	i32 m_nAnimStayTrick;
	i32 m_nAnimTrickPrepare;
};
