// "deathshock [chest1|chest2|stomach1|stomach2] [shooting|noshooting]": the last moments after a deadly hit.
//
// He dies when this behaviour ends, whatever the reason.
#pragma once

#include "game/ai/behaviours/behavior.h"

class CTAIBDeathShock : public CBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBFiring(u32 permission) override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;
	TText GetDebugInfo() override { return ""; }

private:
	bool CanDieSlowly();
	bool HasRoom();
	bool CanShoot();

	i32 m_nShockKind = 0;    // 1 in the chest, 2 in the stomach
	i32 m_nVariant = 0;      // variant of the animations; 0 when it is over
	bool m_bShooting = true; // the animation that shoots
	bool m_bFiring = false;  // its part in which it does
};
