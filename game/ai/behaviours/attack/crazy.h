// "crazy": goes for his enemy with bare hands whenever he can get at him, and idles otherwise.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBCrazy : public CTAIBaseBehavior {
public:
	bool SubCondition_CTAIBIdle(u32 permission) override { return !WantsContact(); }
	bool SubCondition_CTAIBContactMain(u32 permission) override;
	void Stop() override {}
	bool Begin() override;
	bool Evaluate() override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;

private:
	bool WantsContact();
	void NoteEnemy();

	f32 m_fEnemySeenUntil = 0;  // AI time until which the enemy counts as seen
	f32 m_fContactBanUntil = 0; // AI time until which he doesn't try again
};
