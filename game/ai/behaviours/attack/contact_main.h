// "contactmain [DISTANCE]": fights hand to hand until the enemy is farther away than that.
//
// It takes a weapon to strike with, and lets others run to the enemy, rush at him or fight where he stands. When it is over he takes
// his former weapon again.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBContactMain : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBRush(u32 permission) override { return m_eState == ecmsRush; }
	bool SubCondition_CTAIBContactAttack(u32 permission) override { return m_eState == ecmsRun; }
	bool SubCondition_CTAIBContactStayAttack(u32 permission) override { return m_eState == ecmsStay; }
	void RestoreAfterSubBehavior() override;
	void SignalAttemptToForceEndBehavior(i32 reason) override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers.
	enum State : u32 { ecmsIdle, ecmsRun, ecmsRush, ecmsStay };

	State ChooseState();
	void EnterState(State state);
	bool IsEnemyWithinReach();
	void EndFight(); // ends when the sub-behaviour agrees
	void TakeMeleeWeapon();
	void WatchFleeingPlayer();
	bool HasEnemyGoneTooFar();
	bool TakeFormerWeapon();

	State m_eState = ecmsIdle;
	f32 m_fMaxDistance = -1; // none
	u32 m_nWeaponId = 0;     // that he had before
	u32 m_eEndResult = ebrEnemyDisappear;
	TKept<u32> m_MoveType;
	f32 m_fFarEnemyTime = -1; // since when a player runs away from him
};
