// "pistoluse [loseweapon]": fights with the pistol until the enemy is forgotten, or until the parent behaviour wants
// something else.
//
// With the word "loseweapon" he has lost his weapon and keeps the pistol until he finds another long gun. The weapon
// changes at the marks of the animations.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBPistolUse : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override;
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBFleeFromProjectile(u32 permission) override;
	bool SubCondition_CTAIBShellShock(u32 permission) override;
	bool SubCondition_CTAIBMoveToSaferExact(u32 permission) override { return m_nState == eMoveToSafer; }
	bool SubCondition_CTAIBAltStayAttack(u32 permission) override { return m_nState == eUsePistol; }
	void OnSubBehaviorStart() override;
	void RestoreAfterSubBehavior() override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;
	void SignalAttemptToForceEndBehavior(i32 reason) override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers.
	enum State : u32 {
		eGetPistol,
		eUsePistol,
		eHidePistol,
		eMoveToSafer,
		eReloading, // never used
		eEndBehavior
	};

	void EndWith(u32 result);
	bool IsTimeUp() const;
	bool CanChangeWeapon() const;
	void LookForLongGun();
	void WatchFight();
	void GetPistol();
	void HidePistol();
	bool TakeFormerWeapon();
	void WarnOfState(const char* state);

	u32 m_nAttackType = 0;
	u32 m_nWeaponId = 0; // both as they were before
	State m_nState = eGetPistol;
	TKept<u32> m_MoveType;
	u32 m_nEndResult = ebrResultError;
	f32 m_fEndTime = 10000; // a duration until it begins
	bool m_bCheckAnimDone = false;
	bool m_bLose = false;
	bool m_bGoToCover = false;
};
