// "rush [RESERVED] [SECONDS]": runs straight to where the enemy last was, without a path. Reports when the time is over,
// and continues.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBRush : public CTAIBaseBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;

private:
	void ChooseGait();

	f32 m_fEndTime = 10; // a duration until it begins
	f32 m_fReserved = 5; // unused, but saved
};
