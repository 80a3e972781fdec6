#include "game/ai/behaviours/attack/distance_stay_attack.h"

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/attach_slots.h"
#include "game/core/text/text_tools.h"
#include "game/weapons/weapon.h"

bool CTAIBDistanceStayAttack::Begin() {
	m_fLastShotTime = -1e20f;
	m_fItemCheckTime = g_fAITime + 4;
	return CTAIBStayAttack::Begin();
}

bool CTAIBDistanceStayAttack::CheckSubBehaviors() {
	return CTAIBStayAttack::CheckSubBehaviors() ||
	       StartByRules(*this, {{behavior_contactmain, ExitDistLine},
	                            {behavior_reloading, "-1 60"},
	                            {behavior_repairweapon},
	                            {behavior_finditems,
	                             [](CBehavior& behavior) -> TText {
									 return MakeText("%f", f64(static_cast<CTAIBDistanceStayAttack&>(behavior).m_fItemDistance));
								 }},
	                            {behavior_twogunstayattack, "5 5 3000"},
	                            {behavior_attacktoposition, RUN_TO_ENEMY}});
}

bool CTAIBDistanceStayAttack::SubCondition_CTAIBReloading(u32 permission) {
	const bool isAtWall = m_pParent && m_pParent->GetType() == behavior_wallsafer;
	return !isAtWall && CTAIBStayAttack::SubCondition_CTAIBReloading(permission);
}

bool CTAIBDistanceStayAttack::SubCondition_CTAIBRepairWeapon(u32 permission) {
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return weapon && weapon->IsJammed();
}

// Looks now and then whether he could carry another gun.
bool CTAIBDistanceStayAttack::SubCondition_CTAIBFindItems(u32 permission) {
	static constexpr f32 PERIOD = 5;
	if (g_fAITime - m_fItemCheckTime < PERIOD) {
		return false;
	}
	m_fItemCheckTime = g_fAITime;
	return (m_pActor->m_dwActorSettings & AIAP_SECONDGUN) && m_pActor->GetItemSlotWeaponId(eAttSlotSecondGun) != EWI_TOTAL &&
	       !m_pActor->HasSecondGun();
}

bool CTAIBDistanceStayAttack::SubCondition_CTAIBTwoGunStayAttack(u32 permission) {
	return m_pActor->HasSecondGun();
}

void CTAIBDistanceStayAttack::RestoreAfterSubBehavior() {
	static constexpr f32 AFTER_TWO_GUNS = 7;
	CTAIBStayAttack::RestoreAfterSubBehavior();
	if (m_pSubBehavior->GetType() == behavior_twogunstayattack) {
		m_fItemCheckTime = g_fAITime + AFTER_TWO_GUNS;
	}
}
