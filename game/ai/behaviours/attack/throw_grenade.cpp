#include "game/ai/behaviours/attack/throw_grenade.h"

#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/weapons/weapon.h"

bool CTAIBThrowGrenade::Begin() {
	m_fThrowTime = g_fAITime + 5 + 2 * RandomShare();
	return true;
}

bool CTAIBThrowGrenade::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	if (g_fAITime > m_fThrowTime) {
		brain.m_dwFlags |= ABF_FIRE_AHEAD;
	}
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	brain.m_nAimModeRequest = m_bThrown ? 2 : 0;
	if (brain.Update()) {
		m_bThrown = true;
		m_fThrowTime = std::numeric_limits<f32>::max();
	}
	// As an order it means one throw: without an enemy nothing would ever take the next grenade out of his hand.
	const bool isOrderDone = !m_pParent && m_bThrown && !m_pActor->AIR_ProcessAttacking() && !m_pActor->AIR_LastEnemyActual();
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return weapon && weapon->GetWeaponType() == EWT_GRENADE && !isOrderDone;
}

bool CTAIBThrowGrenade::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock}, {behavior_shellshock}, {behavior_firing}});
}

bool CTAIBThrowGrenade::SubCondition_CTAIBShellShock(u32 permission) {
	return m_pActor->m_nShellShockKind == 1 || m_pActor->m_nShellShockKind == 2;
}

void CTAIBThrowGrenade::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fThrowTime);
	media.Archive(m_bThrown);
}
