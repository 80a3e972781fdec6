// "finditems [DISTANCE]": fetches the second gun that his model has a place for, and takes it with an animation.
#pragma once

#include "game/ai/behaviours/move/traveling.h"

class CTAIBFindItems : public CTAIBTraveling {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return !m_nPicksUp; }
	void Stop() override;
	void Archive(CMedia& media) override;
	void OnSubBehaviorStart() override { m_nPicksUp = 0; }
	void SignalObtainedItemEvent() override;

private:
	i32 GetWantedWeapon() const; // EWI_TOTAL for none
	bool SelectTarget() override { return FindItem(Need::THAT_WEAPON, GetWantedWeapon()); }
	bool OnTargetReached() override;
	void PlayBoth(const char* animation);

	u32 m_nPicksUp = 0; // 1 as soon as the animation plays
};
