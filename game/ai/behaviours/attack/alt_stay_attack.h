// "altstayattack": fights with a pistol, or another weapon that can be held in the alternative way, with the parameters of
// CTAIBStayAttack. "twogunstayattack": the same with a gun in each hand, as long as he has both.
#pragma once

#include "game/ai/behaviours/attack/stay_attack.h"

class CTAIBAltStayAttack : public CTAIBStayAttack {
public:
	bool Begin() override;
	bool Evaluate() override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBContactMain(u32 permission) override;
	bool SubCondition_CTAIBFindItems(u32 permission) override;
	void RestoreAfterSubBehavior() override;

protected:
	bool SuppressAutoReload() override { return false; }
	void SetMoveType(i32 type) override;
};

class CTAIBTwoGunStayAttack : public CTAIBAltStayAttack {
public:
	bool Begin() override;
	bool Evaluate() override;
	bool CanStop(i32 reason) override;
	void Archive(CMedia& media) override;
	bool CheckSubBehaviors() override;
	bool SubCondition_CTAIBDirectAttack(u32 permission) override;
	void RestoreAfterSubBehavior() override;

protected:
	void SetMoveType(i32 type) override {}
	bool CanHitEnemyFromHere() override { return false; }

private:
	f32 m_fDirectDistance = 4000; // from this distance on he runs at the enemy
	f32 m_fNextDirectAttack = 0;
};
