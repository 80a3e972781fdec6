// "firing": burns to death. Only a shell shock can come between.
#pragma once

#include "game/ai/behaviours/behavior.h"

class CTAIBFiring : public CBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBShellShock(u32 permission) override;
	TText GetDebugInfo() override { return ""; }

private:
	void KeepBurning();

	f32 m_fNextTime = 0; // unused, but saved
};
