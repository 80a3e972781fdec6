// "distancestayattack": fights from afar, with the parameters of CTAIBStayAttack. He fetches a second gun if he can carry one.
#pragma once

#include "game/ai/behaviours/attack/stay_attack.h"

class CTAIBDistanceStayAttack : public CTAIBStayAttack {
public:
	bool Begin() override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBReloading(u32 permission) override;
	bool SubCondition_CTAIBRepairWeapon(u32 permission) override;
	bool SubCondition_CTAIBFindItems(u32 permission) override;
	bool SubCondition_CTAIBTwoGunStayAttack(u32 permission) override;
	void RestoreAfterSubBehavior() override;
};
