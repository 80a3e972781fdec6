// "shellshock [anim|ragdoll|ragdollanim]": the effects of a blast or a heavy hit.
//
// He falls and gets up again, staggers, or both, or holds his wound. With a parameter this starts the shock itself; without
// one he must be shocked already.
#pragma once

#include "game/ai/behaviours/behavior.h"

class CTAIBShellShock : public CBehavior {
public:
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override { return false; }
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBFiring(u32 permission) override;
	bool SubCondition_CTAIBDeathShock(u32 permission) override;
	void SignalGetUpComplete() override;
	void SignalGetUpStart() override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;
	TText GetDebugInfo() override { return ""; }

private:
	// Files hold the numbers.
	enum State : i32 { CREATED, GETS_UP, STAGGERS, LIES, IN_PAIN, FINISHED };

	bool IsUpright() const { return m_nState == STAGGERS || m_nState == IN_PAIN; }
	bool IsThrownDown() const;
	void FallDown();
	void BeginStaggering();
	void Stagger();
	void ShowPain();
	void GetUp();

	i32 m_nKind = 0; // that of the actor's shell shock
	State m_nState = CREATED;
	TKept<bool> m_SignificantPain; // whether they were switched off before
	TKept<bool> m_Pain;
	f32 m_fEndTime = 0;  // AI time
	f32 m_fAgonyEnd = 0; // time from which he only staggers
};
