#include "game/ai/behaviours/reactions/firing.h"

#include "engine/client_effects.h"
#include "engine/stream/media.h"
#include "engine/sys_timer.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/effects/flame.h"
#include "game/physics/shadows/physic_shadow.h"

bool CTAIBFiring::Begin() {
	static constexpr f32 FLAME_DAMAGE = 10; // a second, for others who touch him
	m_pActor->AIC_Humor(0);
	m_pActor->AIC_StopMove();
	CPhysicShadow* body = m_pActor->GetMover();
	if (body && (body->m_nMoveMode == MSJM_EXACT || body->m_nMoveMode == MSJM_XZFIXING)) {
		body->SetMoveMode(MSJM_GROUND_MOVING); // out of his cover; passengers stay on their vehicle
	}
	m_pActor->SendEffect(ENTITY_FX_BURNS, -1);
	CFlame::Ignite(m_pActor, game_flame_ragdoll_time.Int(), FLAME_DAMAGE);
	KeepBurning();
	m_pActor->AIC_CancelAttack();
	m_fNextTime = g_fAITime + 3 + 2 * RandomShare();
	return true;
}

bool CTAIBFiring::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	m_pActor->AIC_ForceAnimation("firing");
	KeepBurning();
	if (CFlame* flame = FindFlameOnEntity(m_pActor)) {
		flame->Prolong(game_flame_ragdoll_time.Int());
	}
	const f32 damage = game_cfg_fire_damage_per_second.Float() * g_pSysTimer->df;
	if (EventPtr event = NewDamage(NO_ENTITY, m_pActor->dwNumber, damage, i32(MOD_PASSIVE_FLAME) | MODF_NOKNOCKBACK)) {
		m_pActor->Send(std::move(event));
	}
	m_pActor->m_dwMonsterFlags |= MNF_BURNING;
	m_pActor->m_dwActorControl |= AICS_HOLDSHADOW;
	return true;
}

// For another second of game time.
void CTAIBFiring::KeepBurning() {
	static constexpr i32 AHEAD = 1000;
	m_pActor->m_nBurnEndTime = GetGameTime() + AHEAD;
}

void CTAIBFiring::Stop() {
	m_pActor->AIC_ForceAnimation("");
}

bool CTAIBFiring::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_shellshock}});
}

bool CTAIBFiring::SubCondition_CTAIBShellShock(u32 permission) {
	const i32 kind = m_pActor->m_nShellShockKind;
	return !(m_pActor->m_dwActorSettings & AIAP_NOSHELLSHOCK) && (kind == 1 || kind == 2);
}

void CTAIBFiring::Archive(CMedia& media) {
	CBehavior::Archive(media);
	media.Archive(m_fNextTime);
}
