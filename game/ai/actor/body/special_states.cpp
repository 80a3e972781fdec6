// States of an actor beside moving and fighting: pastimes, shell shock, forced animations, the storm.
#include "engine/model.h"
#include "game/ai/actor/actor.h"
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/physics/forces/storm_settings.h"
#include "game/physics/forces/telekinetic_storm.h"

// --- Pastimes

bool CActor::IsBusyForHumor() const {
	const bool runs = m_nMoveType == EMT_MOVE_RUN || m_nMoveType == EMT_MOVE_EXACTRUN || m_nMoveType == EMT_MOVE_RUNWARY ||
	                  m_nMoveType == EMT_MOVE_RUNCROOKED;
	return (m_dwActorControl & (AICS_ATTACKING | AICS_HUMOR)) || (runs && (m_dwActorSettings & AIAP_ALLOWSPEED)) ||
	       (m_dwMonsterFlags & MNF_DUCKED) || m_nMoveType == EMT_MOVE_WOUNDED;
}

// Pastimes count from 1. An invalid number chooses a random one, and 0 ends it.
void CActor::AIC_Humor(i32 index) {
	if (index == 0) {
		m_nHumorIndex = 0;
		m_dwActorControl &= ~AICS_HUMOR;
		return;
	}
	if (m_nHumorCount < 1 || IsBusyForHumor()) {
		return;
	}
	if (index < 0 || index > m_nHumorCount) {
		index = 1 + Random() % m_nHumorCount;
	}
	if (g_fAITime > m_fHumorTime) {
		m_dwActorControl |= AICS_HUMOR;
		m_nHumorIndex = index;
		m_fHumorTime = g_fAITime;
	}
}

// --- Shell shock

void CActor::AIC_ShellShock(i32 kind) {
	static constexpr u32 NEEDED[] = {0, AIAA_HASDOWNUP | AIAA_HASSHELLSHOCK, AIAA_HASDOWNUP, AIAA_HASSHELLSHOCK};
	const u32 needed = kind >= 0 && kind < i32(std::size(NEEDED)) ? NEEDED[kind] : 0;
	if (!(m_dwActorSettings & AIAP_NOSHELLSHOCK) && (m_dwAnimAvailability & needed) == needed) {
		m_fShellShockStart = g_fAITime;
		m_nShellShockKind = kind;
	}
}

// He falls; UpdateGetUp sees to it that he rises again.
void CActor::AIC_EndShellShock() {
	m_fPainLevel = 0;
	m_fShellShockAllowedTime = g_fAITime + m_fShellShockPause;
	AIC_ForceAnimation("");
	m_nShellShockKind = 0;
	StartKnockDown();
}

// --- Animations that replace the actor's own choice; -1 or a name that the model lacks ends them

static i32 FindAnimation(CActor& actor, const char* name) {
	return actor.m_pModel && name && *name ? actor.m_pModel->FindAnimation(name) : -1;
}

void CActor::ForceAnimation(i32& forced, i32 animation, i32 channel, bool loop) {
	if (!(m_dwActorState & AISS_SCRIPTEDMODE) && animation != -1 && (m_dwActorControl & AICS_ATTACKING)) {
		AIC_CancelAttack();
	}
	SetBits(m_dwActorState, AISS_FORCEDANIM, loop);
	m_dwActorState &= ~AISS_SCENEPOSE;
	// Nobody else chooses animations for actors that are driven by scripts.
	if (!IsScriptDriven() || animation == -1) {
		forced = animation;
	} else {
		AnimControl(animation, u32(channel));
	}
}

void CActor::AIC_ForcePlayAnimationHI(const char* name, bool loop) {
	AIC_ForcePlayAnimationHIByIndex(FindAnimation(*this, name), loop);
}

void CActor::AIC_ForcePlayAnimationLO(const char* name, bool loop) {
	AIC_ForcePlayAnimationLOByIndex(FindAnimation(*this, name), loop);
}

void CActor::AIC_ForceAnimation(const char* name) {
	AIC_ForceAnimation(FindAnimation(*this, name));
}

void CActor::AIC_ForceAnimation(i32 animation) {
	AIC_ForcePlayAnimationHIByIndex(animation, true);
	AIC_ForcePlayAnimationLOByIndex(animation, true);
}

bool CActor::IsFreeForForcedAnimation() {
	return !(m_dwActorControl & AICS_MOVE) && m_iForcedAnimIndexHi == -1 && m_iForcedAnimIndexLo == -1;
}

// --- Switches

bool CActor::AIC_DisablePain(bool significant, bool disable) {
	const u32 bit = significant ? AIAP_DISABLESIGNPAIN : AIAP_DISABLEPAIN;
	const bool was = m_dwActorSettings & bit;
	SetBits(m_dwActorSettings, bit, disable);
	return was;
}

void CActor::AIC_AllowMoveForReload(bool allow) {
	SetBits(m_dwActorSettings, AIAP_NOMOVEFORRELOAD, !allow);
}

void CActor::AIC_SetScriptedMode(bool on) {
	SetBits(m_dwActorState, AISS_SCRIPTEDMODE, on);
}

void CActor::SetSelfStopped(bool on) {
	SetBits(m_dwActorControl, AICS_SELFSTOPPED, on);
}

// --- The storm; the first order calls it up. Null without memory

CTelekineticStorm* CActor::CallStorm() {
	if (!m_pStorm) {
		m_pStorm = MakeObject<CTelekineticStorm>(TAG_LEVEL, this);
	}
	return m_pStorm;
}

void CActor::AIC_StormEnable(bool on) {
	if (CTelekineticStorm* storm = CallStorm()) {
		storm->Enable(on);
	}
}

void CActor::AIC_StormSetMode(bool on) {
	if (CTelekineticStorm* storm = CallStorm()) {
		storm->SetFastSpin(on);
	}
}

void CActor::AIC_StormSetPoint(const QVec3& point) {
	if (CTelekineticStorm* storm = CallStorm()) {
		storm->TravelTo(point);
	}
}

void CActor::AIC_StormSetSecondPoint(const QVec3& point) {
	if (CTelekineticStorm* storm = CallStorm()) {
		storm->SetEnemyPosition(point);
	}
}

f32 CActor::AIR_StormRange() {
	return 0.9f * g_StormSettings.minradius;
}

void CActor::AIC_StormThrow(const QVec3& direction, const QVec3& target, i32 targetRoom) {
	if (CTelekineticStorm* storm = CallStorm()) {
		storm->Chase(direction, target, targetRoom);
	}
}
