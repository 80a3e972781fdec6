// How a creature dies and returns, its power-ups, and its sounds.
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/telekinetic_storm.h"

// --- Death

static void ShowMarks(CEntity* body, const char* effectName) {
	const i32 effect = g_pEffMgr ? g_pEffMgr->GetEffectId(effectName) : -1;
	if (effect != -1) {
		g_pEffMgr->CreateEffect(effect, body);
	}
}

void CMonster::OnDeath(CEntity* killer, i32 mod) {
	const i32 plainMod = GetPlainMod(mod);
	if (IsBlastMod(plainMod)) {
		ShowMarks(this, "body_blood_marks");
	} else if (IsFlameMod(plainMod)) {
		ShowMarks(this, "body_fire_marks");
	}
	MarkDead();
	if (g_pStatisManager) {
		g_pStatisManager->StopFor(this);
	}
	if (m_pStorm) {
		m_pStorm->ReleaseAll();
	}
	nLoopSound = -1;
	// Dead creatures don't run in every frame by themselves, but this one must still fall.
	static constexpr i32 FALL_TIME = 1000;
	g_pEM->WakeEntity(this, FALL_TIME);
}

void CMonster::MarkDead() {
	m_dwState |= ESB_DYING;
	m_Link = {};
	ClearTimedEffects();
}

// Players and actors also restore health and weapons.
void CMonster::Revive() {
	m_dwState &= ~ESB_DYING;
	m_Link = {}; // a script may have linked the dead as well
	m_fArmor = 0;
	m_nBurnEndTime = {};
	m_fFlameDamageLimit = game_cfg_actor_flame_damage_limit.Float();
}

// --- Power-ups. All of them share the code that clients see

void CMonster::SetTimedEffect(i32 type, bool on) {
	if (type < 0 || type >= PUT_TOTAL) {
		return;
	}
	TTimedEffect& effect = m_TimedEffects[type];
	effect.bActive = on;
	SetBits(m_dwMonsterFlags, effect.dwStateBits, on);
	dwFlags &= ~EF_FX_CODE_MASK;
	if (on) {
		dwFlags |= u32(effect.nClientCode) << EF_FX_CODE_SHIFT & EF_FX_CODE_MASK;
	}
	if (type == PUT_SPEED_BOOST) {
		SetBits(dwFlags, EF_SPEED_BOOST, on);
	}
}

void CMonster::ClearTimedEffects() {
	for (i32 type = 0; type < PUT_TOTAL; type++) {
		if (m_TimedEffects[type].bActive) {
			SetTimedEffect(type, false);
		}
	}
}

// --- Sounds

// The sounds of that kind in the profile, or null.
static CMonsterSounds* FindSounds(TMonsterSoundProfile* profile, i32 type) {
	return profile && type >= 0 && type < MST_TOTAL ? &profile->m_Sounds[type] : nullptr;
}

void CMonster::PlayBodySound(i32 type, i32 minInterval) {
	CMonsterSounds* sounds = FindSounds(m_pSoundProfile, type);
	const bool isCutscene = m_dwType == ET_PLAYER && g_pEM->m_nCutsceneCamera != NO_ENTITY;
	if (!sounds || isCutscene || m_nBodySoundTime == NEVER) {
		return;
	}
	if (minInterval != 0) {
		const TMoment now = GetGameTime();
		if (now - m_nBodySoundTime < minInterval) {
			return;
		}
		m_nBodySoundTime = now;
	}
	sounds->Play(this, type, -1);
}

void CMonster::PlayMonsterSound(i32 type, i32 index) {
	if (CMonsterSounds* sounds = FindSounds(m_pSoundProfile, type)) {
		sounds->SetLoopSound(this, index);
	}
}

void CMonster::StopSoundList(i32 type) {
	if (FindSounds(m_pSoundProfile, type)) {
		CMonsterSounds::ClearLoopSound(this);
	}
}
