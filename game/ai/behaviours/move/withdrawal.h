// "withdrawal [WAY] [NEAR] [glanceauto|glanceenemy|glancemove]": runs behind the others of his squad, so that they are
// between him and the enemies. Reports when the enemy is nearer than NEAR.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBWithdrawal : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	TText GetDebugInfo() override;
	bool ChangeGoal() override; // sets the result, too
	bool FindNewPath(bool skipPassedNode) override;

private:
	f32 m_fWithdrawDistance = 40000;
	f32 m_fEnemyNearDistance = 5000;
};
