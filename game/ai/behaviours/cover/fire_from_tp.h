// "firefromtp [NEAREST] [FARTHEST] [1 PLACE|0 NAME]": fights from cover near a place.
//
// He hides there and watches, and steps out to one side, or rises, to shoot for some seconds. A side from which he saw no enemy isn't tried
// again. The distances are the length of the way from the place to the cover.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

struct TNavTactic;

class CTAIBFireFromTP : public CTAIBaseBehavior {
public:
	CTAIBFireFromTP();
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	QVec3* GetPlaceToSave() override { return &m_vMark; }
	void RestoreAfterSubBehavior() override;
	bool IsAtOrHeadingToNode(const TNavNode* node, bool includeGoal) override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers of both.
	enum State : u32 { NOT_BEGUN, MOVE_TO_SAFER, HIDE_IN_SAFER, ATTACK_ENEMY };
	enum Side : u32 { // also the bits of m_dwAttackSides
		NO_SIDE = 0,
		LEFT = 1,
		RIGHT = 2,
		STAND = 4 // rises where he is
	};

	i32 CheckTactic();
	bool ChooseAttackSide();

	// --- From one state to another; false ends the behaviour ---
	bool RunState();
	bool LeaveState();
	bool EnterSafer();
	bool IsAttackDue();
	bool StartAttack();
	bool IsAttackOver();
	bool CountTimeout();

	// --- What he does in each ---
	bool MoveToSafer();
	virtual bool HideInSafer();
	bool ReturnToSafer();
	bool WatchFromSafer();
	bool AttackEnemy();
	bool StepOut();
	bool HasSteppedOut();
	void JumpOut();
	bool ApplyStraightMove();
	void DrawPose(f32 seconds, f32 spread, bool mustDuck);
	void TakePose();
	f32 GetClearLength(const QVec3& point);
	QVec3 GetLookDirection();
	bool SeesEnemy() const;
	bool IsSeen() const;
	bool IsDucked() const;

	f32 m_fDuckTime = 0; // when he may change between ducked and standing
	f32 m_fMaxDistance = 40000;
	State m_eState = NOT_BEGUN;
	Side m_eAttackSide = NO_SIDE;
	f32 m_fStateEndTime = 0;
	TNavTactic* m_pTactic = nullptr; // tactic of the goal node
	QVec3 m_vAttackPoint;
	f32 m_fAttackTime = 5; // seconds, on the average
	f32 m_fHideTime = 2.5f;
	u32 m_dwAttackSides = 0; // that the tactic allows, and that showed him an enemy
	u32 m_nTimeouts = 5;     // states that may still end before he is where he should be
	u32 m_nAttackExtensions = 3;
	bool m_bStandPoint = false; // shoots from the node itself
	bool m_bOnPos = false;
	bool m_bDucked = false;
	bool m_bEnemySeen = false; // during this attack
	f32 m_fMinDistance = 0;
	f32 m_fEnemyReloadTime = -10; // starts long ago, even at the beginning of a level
	f32 m_fNodeNotSafeTime = 0;   // time from which he may report this again
	QVec3 m_vMark;
};
