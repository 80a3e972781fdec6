// "lowsafer": fights ducked from behind the low cover at which he stands.
//
// He leaves it when it doesn't help any more, when the enemy is long gone, or when he can't hit from there. When the enemy comes near
// he may run at him.
#pragma once

#include "game/ai/behaviours/tactical_behavior.h"

class CTAIBLowSafer : public CTAIBaseBehavior {
public:
	bool SubCondition_CTAIBFleeFromProjectile(u32 permission) override;
	bool SubCondition_CTAIBAttackToPosition(u32 permission) override;
	bool Begin() override;
	bool Evaluate() override;
	void Stop() override;
	bool CanStop(i32 reason) override;
	void Archive(CMedia& media) override;
	void ArchiveLater(CMedia& media) override;
	bool CheckSubBehaviors() override;
	void OnSubBehaviorStart() override;
	void RestoreAfterSubBehavior() override;
	TText GetDebugInfo() override;

private:
	// Files hold the numbers.
	enum AttackType : u32 { TOTAL, SHOOT, GRENADE };

	bool LeaveCover(u32 result, f32 seconds);
	void ChooseAttackType(u32 tacticFlags);
	void ForbidOtherAttacks();
	bool FightOn();
	bool IsCoverGood();
	void LookAtAlarm();
	bool CanHit();

	AttackType m_nAttackType = TOTAL;
	f32 m_fUnsafeTime = -1; // since when it doesn't help; also until when he may run at the enemy
	f32 m_fAttackCheckTime = 0;
	f32 m_fFireLineTime = -1; // when he gives up a blocked line
	bool m_bLeave = false;
	TNavNode* m_pSaferNode = nullptr;
};
