// Behaviours that do nothing.
#pragma once

#include "game/ai/behaviours/behavior.h"

// "sleep": takes no notice of anything.
class CTAIBSleep : public CBehavior {
public:
	bool Begin() override;
	bool Evaluate() override { return true; }
	TText GetDebugInfo() override { return ""; }
};

// "none": doesn't fight, but can be hurt.
class CTAIBNone : public CBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBShellShock(u32 permission) override;
	TText GetDebugInfo() override { return ""; }
};
