// "mechanic MARKER [plen] [shotback]": works at a machine and doesn't want to fight.
//
// He stands at the marker and faces as it does. When somebody comes he looks at him; a captive ("plen") shows that he is afraid. He fights
// when he is hit, when he may and the enemy looks away ("shotback"), and for ever after he has fought once.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"
#include "game/entities/entity_ref.h"

class CTAIBMechanic : public CTAIBaseBehavior {
public:
	bool SubCondition_CTAIBSimpleAttack(u32 permission) override { return m_nState == FIGHT; }
	void Stop() override;
	void SetParametrs(const CVarsContainer& words) override;
	bool Begin() override;
	bool Evaluate() override;
	TText GetDebugInfo() override { return ""; }
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void RestoreAfterSubBehavior() override;

private:
	// Files hold the numbers of all three.
	enum State : u32 { WORK, FIGHT, ALERT };
	enum FearPose : u32 { FEAR, FEAR_DUCKED, SURRENDER };
	enum Options : i32 { CAPTIVE = 0x1, SHOOTS_BACK = 0x2, HAS_FOUGHT = 0x4 };

	void SetState(State state);
	void Work();
	void Watch();
	bool WatchEnemy(CEntity& enemy); // false when he fights now
	void ShowFear(f32 facing);
	i32 GetVisibleAlarm(QVec3& point);
	void HoldFire();

	TEntityRef m_Marker;
	State m_nState = WORK;
	FearPose m_nFearPose = SURRENDER;
	i32 m_dwOptions = 0;
	f32 m_fAlertTime = 10; // AI times
	QVec3 m_vAlertPoint;
	f32 m_fDuckFearTime = 0;
};
