// "flamethrowermain": lets others run to the enemy or burn him from where he stands, and never ends by itself.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBFlameThrowerMain : public CTAIBaseBehavior {
public:
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBContactAttack(u32 permission) override { return m_eState == eftsRun; }
	bool SubCondition_CTAIBContactStayAttack(u32 permission) override { return m_eState == eftsStay; }
	void RestoreAfterSubBehavior() override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers.
	enum State : u32 {
		eftsIdle, // knows no enemy, and turns towards noises
		eftsRun,
		eftsStay
	};

	State ChooseState();
	void TakeState(State state);

	State m_eState = eftsIdle;
	f32 m_fReserved = 0; // files hold it
};
