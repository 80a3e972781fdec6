// "telekineticmain": fights with a storm of objects that he lifts and throws.
//
// He stands still, keeps the storm above his enemy or above a noise, and throws it as soon as the way is free. While he
// fights he has additional health. When all of it is gone, he dies after an agony of a few seconds.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBTelekineticMain : public CTAIBaseBehavior {
public:
	CTAIBTelekineticMain();
	void Stop() override;
	bool Begin() override;
	bool CanStop(i32 reason) override { return m_nState != AGONY; }
	bool Evaluate() override;
	TText GetDebugInfo() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;
	void SignalStopActionEvent(i32 kind, const CEvent& event) override;
	void SignalDropAttachedItem(i32 slot) override {}

private:
	// Files hold the numbers. Nobody idles or runs.
	enum State : u32 { IDLE, RUN, STAY, AGONY, THROW };

	void BeginAgony();
	void Stay();
	QVec3 GetTarget(const CEntity* enemy);
	bool IsWayFree(const CEntity& enemy) const;
	void ThrowStorm();
	void Suffer();
	void Die();

	State m_nState = STAY;
	TKept<f32> m_Health;
	bool m_bStormAtTarget = true;
	f32 m_fAgonyEnd = 0; // AI times
	f32 m_fNextThrow = 0;
};
