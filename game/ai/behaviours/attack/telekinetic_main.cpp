#include "game/ai/behaviours/attack/telekinetic_main.h"

#include <cmath>
#include <cstring>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/skip_bits.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior_events.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/damage_event.h"
#include "game/effects/effects_manager.h"
#include "game/effects/monster_sounds.h"
#include "game/physics/forces/storm_settings.h"
#include "game/physics/shadows/physic_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/scripting/lua/lua_script.h"

static constexpr f32 BUFFER = 10000; // additional health
static constexpr i32 ANY = -1;
static constexpr QVec3 ABOVE = {0, 300, 0}; // height of the storm above its target

CTAIBTelekineticMain::CTAIBTelekineticMain() {
	m_flFireLineCosine = f32(std::cos(RADIANS_PER_DEGREE));
}

// --- Beginning and end

bool CTAIBTelekineticMain::Begin() {
	const i32 usual = game_physic_scrap_prealloc_size_default.Int();
	if (game_physic_scrap_prealloc_size.Int() < usual) {
		gm->Warning(
			0,
			"'CActor::AIC_StormEnable' for this level game_physic_scrap_prealloc_size < %d\n need to write this CVar in file *.mpc for this level,\n else possibly low productivity",
			usual);
	}
	m_Health.Keep(m_pActor->GetHealth());
	m_pActor->DropWorldBox();
	m_pActor->m_fHealth = m_Health.Get() + BUFFER;
	m_pActor->m_dwMonsterFlags &= ~MNF_UNDEAD;
	return true;
}

// When he has used up more than his own health, he dies as soon as the buffer is removed.
void CTAIBTelekineticMain::Stop() {
	static constexpr f32 ALL = -1;
	if (m_Health.IsKept() && m_nState != AGONY) {
		m_pActor->m_fHealth -= BUFFER;
		if (m_pActor->m_fHealth <= 0 && !(m_pActor->m_dwState & ESB_DYING)) {
			m_pActor->m_fHealth = 1; // only the living can die
			m_pActor->Post(NewDamage(NO_ENTITY, NO_ENTITY, ALL, MOD_FORCED_DEATH));
		}
	}
	m_Health.Forget();
	m_pActor->nLoopSound = -1;
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetMoveMode(MSJM_GROUND_MOVING);
	}
	m_pActor->AIC_ForceAnimation("");
	m_pActor->AIC_StopMove();
	m_pActor->AIC_StormEnable(false);
}

// --- A frame. It never ends by itself

bool CTAIBTelekineticMain::Evaluate() {
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetCollide(true);
	}
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_nState != AGONY && m_pActor->GetHealth() < BUFFER) {
		BeginAgony();
	}
	switch (m_nState) {
	case STAY: Stay(); break;
	case THROW: ThrowStorm(); break;
	case AGONY: Suffer(); break;
	default: break;
	}
	return true;
}

bool CTAIBTelekineticMain::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_climb, ClimbLine}});
}

void CTAIBTelekineticMain::RestoreAfterSubBehavior() {
	CTAIBaseBehavior::RestoreAfterSubBehavior();
	if (m_nState != AGONY && m_pActor->m_EnemyMemory.m_nEnemyMemoryState == EMS_NONE) {
		m_nState = STAY;
	}
}

// The second word is a pause in milliseconds.
void CTAIBTelekineticMain::SignalStopActionEvent(i32 kind, const CEvent& event) {
	if (m_nState == STAY && m_bStormAtTarget && std::strcmp(GetSignalWord(event, 0).GetString(), "stopstorm") == 0) {
		const i32 pause = GetSignalWord(event, 1).GetInt();
		m_pActor->AIC_StormEnable(false);
		m_fNextThrow = pause > 0 ? g_fAITime + f32(pause) * 0.001f : 0;
	}
}

// --- With the storm above the target

void CTAIBTelekineticMain::Stay() {
	static constexpr f32 ON = -1, LEAST_ENERGY = 1000, RADIUS = 2000;
	m_pActor->PlayMonsterSound(MST_URA, ANY);
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetMoveMode(MSJM_GROUND_MOVING);
	}
	if (g_pStatisManager && g_pStatisManager->GetOwner() == m_pActor) {
		if (EventPtr shield = NewEvent(ET_StartShield)) {
			shield->args.AddFloat(ON);
			shield->args.AddFloat(LEAST_ENERGY);
			shield->args.AddFloat(RADIUS);
			m_pActor->Post(std::move(shield));
		}
	}
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	const QVec3 target = GetTarget(enemy);
	m_pActor->AIC_StormSetPoint(target + ABOVE);
	if (enemy && g_fAITime > m_fNextThrow && IsWayFree(*enemy)) {
		m_nState = THROW;
	}
	m_pActor->AIC_ForceAnimation("attack1");
	m_pActor->AIC_StopMove();
	TurnTo(target);
	m_pActor->AIC_SetAimPitch(0);
}

QVec3 CTAIBTelekineticMain::GetTarget(const CEntity* enemy) {
	if (enemy) {
		return enemy->origin;
	}
	QVec3 alarm;
	i32 type = eatNone;
	const bool hears = m_pActor->AIR_AlarmInFrame(alarm, type) && type != eatNone && type != eatFriendShots;
	return hears ? alarm : m_pActor->AIR_LastEnemyPos();
}

bool CTAIBTelekineticMain::IsWayFree(const CEntity& enemy) const {
	static constexpr QVec3 HEAD = {0, 1500, 0};
	static constexpr BBox THIN = {{-10, -10, -10}, {10, 10, 10}};
	static constexpr f32 WHOLE = 0.9999f;
	const TraceResult way = NavTrace(m_pActor->origin + HEAD, enemy.origin + HEAD, THIN, LETS_STORMS_PASS);
	return !way.startSolid && way.fraction >= WHOLE;
}

void CTAIBTelekineticMain::ThrowStorm() {
	static constexpr f32 LENGTH = 2000;
	m_nState = STAY;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy) {
		return;
	}
	m_fNextThrow = g_fAITime + g_StormSettings.freqstorm;
	const QVec3 direction = Normalized(enemy->origin - m_pActor->origin), end = m_pActor->origin + direction * LENGTH;
	QVec3 centre;
	m_pActor->GetCenter(centre);
	const TraceResult way = NavTrace(centre, end, {}, TRACE_ROOMS);
	m_pActor->AIC_StormSetPoint(enemy->origin + ABOVE);
	m_pActor->AIC_StormEnable(true);
	m_pActor->AIC_StormThrow(direction, end, way.fraction < 1 && way.room >= 0 ? way.room : m_pActor->room);
}

// --- The agony

void CTAIBTelekineticMain::BeginAgony() {
	CLuaScript::TelekinetikAgonia(m_pActor->GetPrintName(), m_pActor->dwNumber);
	m_fAgonyEnd = g_fAITime + 6 + 4 * RandomShare();
	m_nState = AGONY;
}

void CTAIBTelekineticMain::Suffer() {
	if (g_fAITime <= m_fAgonyEnd) {
		m_pActor->m_dwMonsterFlags |= MNF_UNDEAD;
	} else {
		Die();
	}
	m_pActor->AIC_StormEnable(false);
	m_pActor->SendEffect(ENTITY_FX_TELEKINETIC_AGONY, -1);
	m_pActor->AIC_ForceAnimation("agonia");
	m_pActor->PlayMonsterSound(MST_MELEE, ANY);
}

void CTAIBTelekineticMain::Die() {
	static constexpr f32 ALL = -1;
	m_pActor->Post(NewDamage(NO_ENTITY, m_pActor->dwNumber, ALL, MOD_SUICIDE));
	QVec3 centre;
	m_pActor->GetOrigin(centre, 1);
	if (g_pEffMgr) {
		g_pEffMgr->CreateEffect(g_pEffMgr->GetEffectId("telek_explode"), m_pActor, centre, {}, 0);
	}
	m_pActor->m_dwMonsterFlags &= ~MNF_UNDEAD;
}

// --- Debugging and saving

TText CTAIBTelekineticMain::GetDebugInfo() {
	static constexpr const char* STATES[] = {"etksIdle", "etksRun", "etksStay"};
	return MakeText("%s\nstate '%s'\n%s\nnstma:%f", CTAIBaseBehavior::GetDebugInfo().text,
	                m_nState < std::size(STATES) ? STATES[m_nState] : "unknow", IsOnEnemyFireLine() ? "DANGER" : "NORMAL",
	                f64(m_fNextThrow - g_fAITime));
}

void CTAIBTelekineticMain::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nState);
	media.Archive(m_fAgonyEnd);
	media.Archive(m_flFireLineCosine);
	m_Health.Archive(media, *this);
	media.Archive(m_bStormAtTarget);
	media.Archive(m_fNextThrow);
	media.Require(m_nState <= THROW, "state of a storm");
}
