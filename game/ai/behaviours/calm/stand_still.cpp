#include "game/ai/behaviours/calm/stand_still.h"

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"

static void StandStill(CActor& actor) {
	actor.AIC_Humor(0);
	actor.AIC_StopMove();
}

bool CTAIBSleep::Begin() {
	StandStill(*m_pActor);
	return true;
}

bool CTAIBNone::Begin() {
	StandStill(*m_pActor);
	return true;
}

void CTAIBNone::Stop() {
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
}

bool CTAIBNone::Evaluate() {
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	if (!UpdateSubBehavior()) {
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
		m_pActor->m_pAttackBrain->Update();
		m_pActor->AIC_BodyYawToLegs();
	}
	return true;
}

bool CTAIBNone::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock}, {behavior_shellshock}, {behavior_firing}});
}

bool CTAIBNone::SubCondition_CTAIBShellShock(u32 permission) {
	return m_pActor->m_nShellShockKind != 0;
}
