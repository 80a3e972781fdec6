// "directattack [head|back|forward] [DISTANCE]": runs straight at the enemy and shoots, until he is seen within the distance.
//
// He comes on the shortest way, from behind, or so that every link leads towards the enemy.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBDirectAttack : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool ChangeGoal() override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	enum AttackSide : u32 { SIDE_HEAD, SIDE_BACK, SIDE_FORWARD };

	bool SteerAtEnemy();
	bool FollowPath();
	bool PlanAgain();
	CNodePath* SearchWayToEnemy();
	CNodePath* SearchCone(f32 degrees);
	bool IsConeUsable();
	i32 GetEnemyVisibility();

	QVec3 m_vSpare; // this and the next are unused, but saved
	u32 m_nSpare = 1;
	AttackSide m_eAttackSide = SIDE_HEAD;
	u32 m_eGoalResult = ebrGoalReached; // when he stands on the goal node
	bool m_bConeSearch = false;         // the last path kept within the cone
	i32 m_nEnemyVisibility = 0;
	f32 m_fVisibilityCheckTime = 0;
	f32 m_fStopDistance = 0;
};
