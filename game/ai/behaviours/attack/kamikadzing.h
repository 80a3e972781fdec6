// "kamikadzing": runs to where the enemy was last, and blows himself up there if he sees him.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBKamikadzing : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	TText GetDebugInfo() override;
	bool PathNotActual(const QVec3& target) override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	bool IsBesideEnemy() const;
	bool PlanAgain();
	bool Arrive();
};
