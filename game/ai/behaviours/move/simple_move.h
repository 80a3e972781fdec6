// Kinds that walk without a path.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

// "simplemove": wanders about, and turns before obstacles.
class CTAIBSimpleMove : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	void Archive(CMedia& media) override;

private:
	void Turn(f32 degrees);

	f32 m_fNextTurn = 0; // AI time
	bool m_bTurning = false;
};

// "debug": runs to the node or entity that the console has chosen, or after the first player.
class CTAIBDebug : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override {}
	void DebugDraw(bool drawPath) override;
	TText GetDebugInfo() override { return ""; }
};
