#include "game/ai/behaviours/reactions/death_shock.h"

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/core/events/event.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/entities/traces/trace_request.h"
#include "game/weapons/weapon.h"

// The name of each kind in parameters, and its animations without and with shots.
static constexpr struct {
	const char* name;
	const char* animation;
	const char* shooting;
} VARIANTS[] = {
	{"chest1", "death_chest1", "death_fire_chest1"},
	{"chest2", "death_chest2", "death_fire_chest2"},
	{"stomach1", "death_stomach1", "death_fire_stomach1"},
	{"stomach2", "death_stomach2", "death_fire_stomach2"},
};

static constexpr i32 IN_PROGRESS = 3; // death shock state of the actor

static void TellUnknown(const char* word) {
	gm->Warning(0, "CTAIBDeathShock::SetParametrs: unknown parameter '%s'", word);
}

void CTAIBDeathShock::SetParametrs(const CVarsContainer& words) {
	if (words.count > 1) {
		const char* name = words.Get(1).GetString();
		i32 variant = i32(std::size(VARIANTS));
		while (variant > 0 && !EqualNoCase(VARIANTS[variant - 1].name, name)) {
			variant--;
		}
		if (variant > 0) {
			m_nVariant = variant;
		} else {
			TellUnknown(name);
		}
	}
	if (words.count > 2) {
		const char* mode = words.Get(2).GetString();
		const bool isShooting = EqualNoCase(mode, "shooting");
		if (isShooting || EqualNoCase(mode, "noshooting")) {
			m_bShooting = isShooting;
		} else {
			TellUnknown(mode);
		}
	}
}

bool CTAIBDeathShock::CanDieSlowly() {
	return !(m_pActor->m_dwActorSettings & AIAP_NODEATHSHOCK) && (m_pActor->m_dwAnimAvailability & AIAA_HASDEATHS) &&
	       !(m_pActor->m_dwMonsterFlags & MNF_DUCKED) && HasRoom();
}

// He staggers about.
bool CTAIBDeathShock::HasRoom() {
	static constexpr u32 IN_THE_WAY = ET_ANY & ~(ET_PHYSICFETISH | ET_PHYSICITEM | ET_PHYSICGRENADE);
	static constexpr f32 AROUND = 300, ABOVE_GROUND = 5;
	const QVec3 place = m_pActor->origin + QVec3{0, ABOVE_GROUND, 0};
	BBox room = *m_pActor->GetWorldBoxCached();
	room.min -= m_pActor->origin + QVec3{AROUND, 0, AROUND};
	room.max -= m_pActor->origin - QVec3{AROUND, 0, AROUND};
	room.min.y = 0;
	TraceResult hit{};
	TraceRequest request{&hit, &place, &place, &room};
	request.filter.ignored = m_pActor;
	request.filter.typeMask = IN_THE_WAY;
	SweepTraceOverlap(request);
	return !hit.startSolid && hit.fraction >= 1;
}

bool CTAIBDeathShock::CanShoot() {
	static constexpr f32 ENOUGH = 0.3f;
	CWeapon* weapon = m_pActor->GetCurrentWeapon();
	return weapon && weapon->GetWeaponType() == EWT_MGUN && m_pActor->GetCurrentWeaponAmmoFilling() > ENOUGH;
}

bool CTAIBDeathShock::Begin() {
	static constexpr i32 DEATH_CRY = 9;
	if (!CanDieSlowly()) {
		return End(ebrResultError);
	}
	m_nShockKind = m_pActor->GetDeathShockState();
	if (m_nShockKind == 0 && m_nVariant == 0) {
		return End(ebrReady);
	}
	m_pActor->PlayAICry(DEATH_CRY, -1);
	m_pActor->m_nBodySoundTime = NEVER;
	m_pActor->SetDeathShockState(IN_PROGRESS);
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	m_pActor->AIC_SetScriptedMode(true);
	if (m_nShockKind == 1 || m_nShockKind == 2) {
		m_nVariant = 2 * m_nShockKind - (Random() <= 16383 ? 0 : 1);
	}
	m_bShooting = m_bShooting && CanShoot();
	m_pActor->AIC_DisablePain(true, true);
	m_pActor->AIC_DisablePain(false, true);
	m_pActor->AIC_Humor(0);
	m_pActor->AIC_StopMove();
	m_pActor->CountAsStanding();
	m_pActor->AIC_StandUp();
	return true;
}

bool CTAIBDeathShock::Evaluate() {
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	m_pActor->CountAsStanding();
	if (m_nVariant == 0) {
		return End(ebrReady);
	}
	const auto& variant = VARIANTS[m_nVariant - 1];
	const char* animation = m_bShooting ? variant.shooting : variant.animation;
	m_pActor->AIC_ForceAnimation(animation);
	if (m_bShooting && m_bFiring && m_pActor->CanFireWeapon(1)) {
		m_pActor->AIC_RequestAttack(1);
	}
	return true;
}

// The animation plays on both halves of the body: only one of them counts at the end.
void CTAIBDeathShock::SignalStopActionEvent(i32 kind, const CEvent& event) {
	CBehavior::SignalStopActionEvent(kind, event);
	const char* what = GetSignalWord(event, 0).GetString();
	if (EqualNoCase(what, "beginfire")) {
		m_bFiring = true;
	} else if (EqualNoCase(what, "endfire")) {
		m_bFiring = false;
	} else if (EqualNoCase(what, "death") && !(event.source & EVS_CHANNEL_TWO)) {
		m_nVariant = 0;
	}
}

// When no event is free, he tries to die again in the next frames.
void CTAIBDeathShock::Stop() {
	static constexpr f32 ALL = -1;
	if (EventPtr death = NewDamage(NO_ENTITY, NO_ENTITY, ALL, MOD_FORCED_DEATH)) {
		m_pActor->Post(std::move(death));
	} else {
		m_pActor->SetDeathShockState(1);
	}
}

bool CTAIBDeathShock::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_firing}});
}

bool CTAIBDeathShock::SubCondition_CTAIBFiring(u32 permission) {
	return m_pActor->AIR_IsBurning();
}

void CTAIBDeathShock::Archive(CMedia& media) {
	CBehavior::Archive(media);
	media.ArchiveUnsigned(m_nShockKind);
	media.ArchiveUnsigned(m_nVariant);
	media.Archive(m_bShooting);
	media.Archive(m_bFiring);
	if (m_nVariant < 0 || m_nVariant > i32(std::size(VARIANTS))) {
		m_nVariant = 0;
	}
}
