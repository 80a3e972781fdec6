// "walktoneartp", "walktoawaytp", "walktoclosetp": runs to a place with cover, which is near, farther from the enemies or nearer to
// them. He plans anew as long as a friend is close, so that they don't run to the same place.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBWalkToTP : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	bool PathNotActual(const QVec3& target) override;

protected:
	// From m_pCurrent to the first cover that suits the criterion. When the actor knows none, any that is free will do.
	template <class TSearch>
	bool FindCover(TSearch& search, bool skipPassedNode);

private:
	bool IsFriendClose() const;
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
