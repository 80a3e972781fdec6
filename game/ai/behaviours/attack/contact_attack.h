// "contactattack [controlmovetype|notcontrolmovetype] [head|back]": runs into the enemy, and leaps at him from the right distance.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBContactAttack : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override {} // the behaviour that started it continues the fight
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	enum AttackSide : u32 { SIDE_HEAD, SIDE_BACK };

	void ChooseGait();
	bool TryJumpAtEnemy();
	bool PlanAgain();
	bool RunsSquarely();

	AttackSide m_eAttackSide = SIDE_HEAD;
	bool m_bControlMoveType = true; // otherwise the parent behaviour chooses the gait
};
