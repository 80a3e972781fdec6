// "skulk [STOP_DISTANCE]": sneaks up to where his enemy was last, from cover to cover.
//
// At each node that covers him he hides for a while, and goes on when the enemy looks away, or after some looks of his own. The
// more covers follow one another, the shorter he stays.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBSkulk : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool FindNewPath(bool skipPassedNode) override;

private:
	// Files hold the numbers.
	enum State : u32 { MOVING = 1, HIDING };

	i32 FindCover(const TNavNode* node) const; // its tactic, or -1
	bool StopAtCover();                        // false when the node that he has reached gives none
	void StandUpAgain();
	bool MoveOn();
	bool PlanAgain();
	void Hide();
	bool WantsToLeave() const;
	void Resume();
	void PeerOut();
	f32 DrawHidingTime() const;

	State m_nState = MOVING;
	f32 m_fHideUntil = 0; // AI time
	f32 m_fHideTime = 3;  // seconds, more or less
	f32 m_fNextGlance = 0;
	u32 m_nPeeksLeft = 0;
	i32 m_nCoverStops = 0; // number of stops in a row
	f32 m_fStopDistance = 2000;
};
