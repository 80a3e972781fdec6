// "checkalarm": stands there until somebody ends it.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBCheckAlarm : public CTAIBaseBehavior {
public:
	bool Begin() override { return true; }
	bool Evaluate() override { return true; }
	const char* GetDebugInfo() override { return ""; }
};
