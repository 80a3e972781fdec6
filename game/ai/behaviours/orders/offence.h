// "offence NAME [PLACE]": goes to a place from which that group attacks, see ai_defence.h, and runs the behaviour of its
// line there.
//
// From an auxiliary place he moves on as soon as a better one is free.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

struct TAIOffencePoint;

class CTAIBOffence : public CTAIBaseBehavior {
public:
	~CTAIBOffence() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override { return m_eState == TO_MAIN || m_eState == TO_AUXILIARY; }
	void RestoreAfterSubBehavior() override;
	void FillEventInfo() override;
	TText GetDebugInfo() override { return ""; }

private:
	// Files hold the numbers.
	enum State : u32 { TO_MAIN, TO_AUXILIARY, AT_AUXILIARY, AT_MAIN };

	static TText GetWay(CBehavior& behavior);
	TAIOffencePoint* GetPoint() const;
	void ReleasePoint();
	void TakePoint(i32 point);

	State m_eState = TO_MAIN;
	i32 m_nPoint = -1;
	bool m_bPointNamed = false;
	bool m_bValid = true;
	bool m_bPointBehaviorPending = false;
	i32 m_nOffence = -1;
};
