// "repairweapon": works on his jammed weapon until it is ready, and then wipes his hands.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBRepairWeapon : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	TText GetDebugInfo() override { return ""; }

private:
	// Files hold the numbers.
	enum State : u32 { REPAIR, WIPE };

	State m_eState = REPAIR;
};
