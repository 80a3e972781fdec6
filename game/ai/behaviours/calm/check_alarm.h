// "checkalarm": stands there until somebody ends it.
#pragma once

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBCheckAlarm : public CTAIBaseBehavior {
public:
	// His previous behaviour may have left him running.
	bool Begin() override {
		m_pActor->AIC_StopMove();
		return true;
	}
	bool Evaluate() override { return true; }
	TText GetDebugInfo() override { return ""; }
};
