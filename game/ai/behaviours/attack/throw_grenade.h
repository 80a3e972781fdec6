// "throwgrenade": throws the grenade that he has in his hand. It ends when that is gone.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBThrowGrenade : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override {}
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBShellShock(u32 permission) override;
	void DebugDraw(bool drawPath) override {}
	TText GetDebugInfo() override { return ""; }

private:
	f32 m_fThrowTime = 0; // AI time from which on he throws it anywhere
	bool m_bThrown = false;
};
