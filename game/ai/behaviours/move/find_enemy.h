// "findenemy [SECONDS]": looks for an enemy whom he has lost.
//
// He goes to where the enemy may have run, to an alarm, or elsewhere, and turns to each alarm on the way.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBFindEnemy : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers.
	enum State : u32 {
		MOVE,
		TURN,
		FORCED_TURN // because he knows no way
	};

	bool UpdateAlarmPoint();
	TNavNode* FindClue() const;
	TNavNode* GuessNode(f32 speed, TNavNode* clue);
	bool IsGoalUseful();
	bool FindWanderGoal();
	bool IsUrgent() const;
	bool MoveStep();
	bool PlanAgain();
	bool CanSeeAlarm();
	void TurnToAlarm(bool force);
	bool TurnStep();

	u32 m_nAlarmValue = 0;
	QVec3 m_vAlarmPoint;
	QVec3 m_vNewAlarmPoint;
	bool m_bHasAlarm = false;
	bool m_bAlarmKnown = false; // m_vAlarmPoint is set
	bool m_bAlarmKindChanged = false;
	f32 m_fEndTime = 30; // seconds until he begins
	State m_eState = MOVE;
	f32 m_fTurnTime = 0;
	f32 m_fNextGlanceTime = 0;
};
