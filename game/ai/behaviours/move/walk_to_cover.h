// "walktoneartp", "walktoawaytp", "walktoclosetp": runs to a place with cover that is near, farther from the enemies, or
// nearer to them. When somebody else is there first, he looks for another one.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBWalkToTP : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	bool PathNotActual(const QVec3& target) override;

protected:
	// Searches from m_pCurrent for the first cover that meets the criterion. When the actor knows no suitable cover, any
	// free one is accepted.
	template <class TSearch>
	bool FindCover(TSearch& search, bool skipPassedNode);

private:
	bool IsCoverTaken() const;
};

class CTAIBWalkToNearTP : public CTAIBWalkToTP {
public:
	bool FindNewPath(bool skipPassedNode) override;
};

class CTAIBWalkToAwayTP : public CTAIBWalkToTP {
public:
	bool FindNewPath(bool skipPassedNode) override;
};

class CTAIBWalkToCloseTP : public CTAIBWalkToTP {
public:
	bool FindNewPath(bool skipPassedNode) override;
};
