// "telekineticmain": fights with a storm of things that he lifts and throws.
//
// He stands, keeps the storm above his enemy, or above what he hears, and throws it as soon as the way is free. Meanwhile he has some more health;
// when all of that is gone, an agony of some seconds ends in his death.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBTelekineticMain : public CTAIBaseBehavior {
public:
	CTAIBTelekineticMain();
	void Stop() override;
	bool Begin() override;
	bool CanStop(i32 reason) override { return m_nState != AGONY; }
	bool Evaluate() override;
	const char* GetDebugInfo() override;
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

	u32 m_nState = STAY;
	TKept<f32> m_Health;
	bool m_bStormAtTarget = true;
	f32 m_fAgonyEnd = 0; // AI times
	f32 m_fNextThrow = 0;
};
