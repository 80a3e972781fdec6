#include "game/ai/behaviours/start_rules.h"

#include <cmath>

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/core/ai_timer.h"
#include "game/weapons/weapon.h"

using SubCondition = bool (CBehavior::*)(u32 permission);
#define SUB_CONDITION(name, Class, ...) &CBehavior::SubCondition_##Class,
static constexpr SubCondition SUB_CONDITIONS[] = {FOR_EACH_BEHAVIOR_TYPE(SUB_CONDITION)};
#undef SUB_CONDITION

bool StartByRules(CBehavior& behavior, std::initializer_list<TStartRule> rules) {
	const i32* permissions = behavior.m_pActor->m_pSubBehaviorEnabled;
	for (const TStartRule& rule : rules) {
		const u32 permission = permissions ? u32(permissions[rule.type]) : 1;
		if (rule.type != behavior.GetType() && permission && HasBehaviorClass(rule.type) &&
		    (behavior.*SUB_CONDITIONS[rule.type])(permission)) {
			behavior.SetSubBehavior(rule.type, rule.line ? rule.line(behavior).text : rule.words);
			return true;
		}
	}
	return false;
}

TText ClimbLine(CBehavior& behavior) {
	const auto& self = static_cast<CTAIBaseBehavior&>(behavior);
	return MakeText("%d %d", self.m_nClimbTo, self.m_nClimbFrom);
}

TText ExitDistLine(CBehavior& behavior) {
	return MakeText("%f", f64(behavior.m_pActor->m_MeleeDistances[2]));
}

TText RunToLine(const QVec3& point) {
	return MakeText("rerun forward rerun (%f %f %f) 1", f64(point.x), f64(point.y), f64(point.z));
}

// --- The sub-behaviours of every tactical behaviour, and their conditions

bool CTAIBaseBehavior::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_climb, ClimbLine},
	                            {behavior_shellshock},
	                            {behavior_fleefromprojectile},
	                            {behavior_firing},
	                            {behavior_throwgrenade},
	                            {behavior_pistoluse, LOSE_WEAPON}});
}

static bool IsRoping(const CActor& actor) {
	return actor.m_nMoveType == EMT_MOVE_ROPEDOWN;
}

bool CTAIBaseBehavior::SubCondition_CTAIBFleeFromProjectile(u32 permission) {
	return !IsPointApproached() && !(m_pActor->m_dwActorSettings & AIAP_NOESCAPEPRJ) && !IsRoping(*m_pActor) &&
	       (m_pActor->m_dwAnimAvailability & AIAA_HASFALLINGGRENADE) && m_pActor->AIR_DangerestProjectileToEscape() != -1;
}

// Small arms are also filled up in time, and sooner when nobody is there.
bool CTAIBaseBehavior::SubCondition_CTAIBReloading(u32 permission) {
	static constexpr f32 QUIET = 4; // seconds without the enemy
	const i32 weapon = m_pActor->GetCurrentWeaponId();
	CWeapon* object = m_pActor->GetCurrentWeapon();
	if (IsPointApproached() || weapon != m_pActor->m_pAttackBrain->m_nWeaponId || !object || object->GetClipAmmo() < 1) {
		return false;
	}
	if (m_pActor->IsCurrentWeaponOutOfAmmo()) {
		return true;
	}
	if (weapon < EWI_WALTER || weapon > EWI_THOMPSON || g_fAITime <= m_flReloadDelayUntil) {
		return false;
	}
	const f32 filling = m_pActor->GetCurrentWeaponAmmoFilling();
	if (m_pActor->AIR_LastEnemyNoDoubt()) {
		const bool isSlow = weapon >= EWI_K98 && weapon <= EWI_B41;
		return !isSlow && !(m_pActor->m_dwActorSettings & AIAP_NOMOVEFORRELOAD) && filling < 0.4f;
	}
	return g_fAITime - m_pActor->AIR_LastEnemyTime() > QUIET && filling < 0.5f;
}

// Also in cover, where he is held in his place all the time.
bool CTAIBaseBehavior::SubCondition_CTAIBFiring(u32 permission) {
	return m_pActor->AIR_IsBurning();
}

bool CTAIBaseBehavior::SubCondition_CTAIBShellShock(u32 permission) {
	return !IsPointApproached() && m_pActor->m_nShellShockKind >= 1 && m_pActor->m_nShellShockKind <= 4;
}

bool CTAIBaseBehavior::SubCondition_CTAIBThrowGrenade(u32 permission) {
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return !IsPointApproached() && weapon && weapon->GetWeaponType() == EWT_GRENADE && m_pActor->HasEnemy();
}

bool CTAIBaseBehavior::SubCondition_CTAIBContactMain(u32 permission) {
	return !IsRoping(*m_pActor) && !IsPointApproached() && m_pActor->AIR_LastEnemyNoDoubt() && m_pActor->AIR_CanMeleeAttack() &&
	       m_pActor->m_fContactAttackBlock <= g_fAITime && m_pActor->AIR_DistToEnemy() < m_pActor->m_MeleeDistances[0] && IsEnemyAtNode() &&
	       CanReachEnemyDirectly();
}

bool CTAIBaseBehavior::SubCondition_CTAIBClimb(u32 permission) {
	if (IsPointApproached() || !(m_dwState & AIBS_CLIMBLINK)) {
		return false;
	}
	const TNavNode* node = m_pActor->GetFrameNode();
	return !node || node->id != m_nClimbTo;
}

bool CTAIBaseBehavior::SubCondition_CTAIBDeathShock(u32 permission) {
	const i32 kind = m_pActor->GetDeathShockState();
	return !IsPointApproached() && !IsRoping(*m_pActor) && m_pActor->m_nWishedMoveType != EMT_MOVE_ROPEDOWN && kind != 0 && kind != 3;
}

bool CTAIBaseBehavior::SubCondition_CTAIBPistolUse(u32 permission) {
	static constexpr i32 WEAPON_LOST = 5;
	return !IsRoping(*m_pActor) && !IsPointApproached() && m_pActor->m_nShellShockKind == WEAPON_LOST;
}
