#include "game/creatures/player/emotion_system.h"

#include <algorithm>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/slow_motion.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/manager/client_table.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

CEmotionSystem::CEmotionSystem() {
	for (i32 type = 0; type < EET_TOTAL; type++) {
		if (type == EET_BERSERK) {
			m_pEmotions[type] = MakeObject<CEmotionBerserk>(TAG_LEVEL, *this);
		} else if (type == EET_SNIPER) {
			m_pEmotions[type] = MakeObject<CEmotionSniper>(TAG_LEVEL, *this);
		} else {
			m_pEmotions[type] = MakeObject<CEmotion>(TAG_LEVEL, *this, type);
		}
	}
}

CEmotionSystem::~CEmotionSystem() {
	for (CEmotion*& emotion : m_pEmotions) {
		DeleteObject(emotion);
	}
}

// --- The emotions

CEmotion* CEmotionSystem::ActivateEmotion(i32 type, f32 seconds) {
	CEmotion* emotion = GetEmotion(type);
	if (emotion && !emotion->IsActive()) {
		emotion->Begin(seconds);
	}
	return emotion;
}

void CEmotionSystem::DeActivateEmotion(i32 type) {
	if (CEmotion* emotion = GetEmotion(type)) {
		emotion->End();
	}
}

void CEmotionSystem::EndAllEmotions() {
	for (CEmotion* emotion : m_pEmotions) {
		if (emotion && emotion->IsActive()) {
			emotion->End();
		}
	}
}

bool CEmotionSystem::IsEmotionActive(i32 type) {
	const CEmotion* emotion = GetEmotion(type);
	return emotion && emotion->IsActive();
}

f32 CEmotionSystem::GetEmotionTimeLeft(i32 type) {
	const CEmotion* emotion = GetEmotion(type);
	return emotion ? emotion->GetTimeLeft() : 0;
}

void CEmotionSystem::AddEmotionTime(i32 type, f32 seconds) {
	if (CEmotion* emotion = GetEmotion(type)) {
		emotion->m_fEndTime += f64(seconds);
	}
}

void CEmotionSystem::Reset() {
	std::fill(std::begin(m_fKillTimes), std::end(m_fKillTimes), 0.0f);
	m_nKills = 0;
	EndAllEmotions();
}

// --- Energy and health

bool CEmotionSystem::HoldsField() const {
	return g_pStatisManager && g_pStatisManager->IsOn() && g_pStatisManager->GetOwner() == m_pPlayer;
}

void CEmotionSystem::Update() {
	for (CEmotion* emotion : m_pEmotions) {
		if (emotion && emotion->IsActive()) {
			emotion->Update();
		}
	}
	if (!m_pPlayer) {
		return;
	}
	UpdateEnergy();
	if (m_pPlayer->m_fHealth < m_fHealthRegenerationValue) {
		m_pPlayer->m_fHealth += m_fHealthRegenerationSpeed * g_pSysTimer->df;
	}
}

f32 CEmotionSystem::GetRegenerationMultiplier(i32 movement) const {
	if (!m_pPlayer->m_nVehicle.IsEmpty()) {
		return 1;
	}
	if (movement & PMV_IN_AIR) {
		return m_fJumpRegenerationMultiplier;
	}
	if (movement & PMV_DUCKED) {
		return movement & (PMV_WALKS | PMV_RUNS) ? m_fDuckWalkRegenerationMultiplier : m_fDuckRegenerationMultiplier;
	}
	return movement & PMV_WALKS ? m_fWalkRegenerationMultiplier : m_fStayRegenerationMultiplier;
}

// Energy only returns while nothing uses it. This is the only place where it is limited to its range.
void CEmotionSystem::UpdateEnergy() {
	TEmotionStatus& status = m_pPlayer->m_EmotionStatus;
	const f32 frame = g_pSysTimer->df;
	const i32 movement = m_pPlayer->GetMovementFlags();
	const bool isRunning = (movement & PMV_RUNS) && !IsEmotionActive(EET_BERSERK) && !IsEmotionActive(EET_SNIPER);
	const bool holdsField = HoldsField();
	if (holdsField) {
		status.m_nPsychicEnergy -= m_fShieldEnergyCost * status.m_fShieldEnergyCostMultiplier * frame;
	}
	if (isRunning) {
		status.m_nPsychicEnergy -= m_fRunEnergyCost * status.m_fRunEnergyCostMultiplier * frame;
	}
	if (!holdsField && !isRunning && m_fLastFireTime != GetGameMoment()) {
		status.m_nPsychicEnergy += GetRegenerationMultiplier(movement) * m_fRegenerationSpeed * frame;
	}
	status.m_nPsychicEnergy = std::max(std::min(status.m_nPsychicEnergy, status.m_nMaxPsychicEnergy), 0.0f);
}

void CEmotionSystem::OnFireDamage(f32 damage) {
	if (m_pPlayer) {
		f32& energy = m_pPlayer->m_EmotionStatus.m_nPsychicEnergy;
		energy = std::max(energy - damage * m_fFireDamageToEnergyMultiplier, 0.0f);
		m_fFireDamage += damage;
		if (m_fFireDamage >= m_fFireDamageToDeactivateShield && HoldsField()) {
			g_pStatisManager->StopFor(m_pPlayer);
		}
	}
	const f64 now = GetGameMoment();
	if (now - m_fLastFireTime > f64(m_fFireInactiveTime)) {
		m_fFireDamage = 0;
	}
	m_fLastFireTime = now;
}

void CEmotionSystem::OnExplodeDamage(f32 damage) {
	if (m_pPlayer && HoldsField()) {
		m_pPlayer->m_EmotionStatus.m_nPsychicEnergy -= damage * m_fExplodeDamageToEnergyMultiplier;
		if (damage >= m_fExplodeDamageToDeactivateShield) {
			g_pStatisManager->StopFor(m_pPlayer);
		}
	}
}

// --- What the player does

void CEmotionSystem::ProcessEmotionEvent(i32 event) {
	if (!m_pPlayer || m_pPlayer->HasPlayerFlag(PLF_ABILITIES_BLOCKED)) {
		return;
	}
	if (event == ESE_MONSTER_KILLED_KNIFE && IsEmotionActive(EET_BERSERK)) {
		static_cast<CEmotionBerserk*>(m_pEmotions[EET_BERSERK])->OnKnifeKill();
	}
	if (event == ESE_MONSTER_KILLED || event == ESE_MONSTER_KILLED_HEADSHOT || event == ESE_MONSTER_KILLED_KNIFE) {
		NoteKill();
	}
	CLuaScript::OnProcessEmotionEvent(event, *m_pPlayer);
}

// With enough kills in the given time an attack is complete, and the next one begins.
void CEmotionSystem::NoteKill() {
	if (m_nKills >= MOST_KILLS) {
		return;
	}
	const f32 now = f32(GetGameMoment());
	m_fKillTimes[m_nKills++] = now;
	i32 left = std::min(m_nKills, MOST_KILLS - 1), recent = 0;
	for (i32 i = 0; i < left;) {
		if (now - m_fKillTimes[i] > m_fMaxTimeToIdealAttack) {
			std::copy(m_fKillTimes + i + 1, m_fKillTimes + MOST_KILLS - 1, m_fKillTimes + i);
			m_nKills--;
			left--;
			recent = 0;
			continue;
		}
		i++;
		if (++recent >= m_nMaxMonstersToIdealAttack) {
			std::fill(std::begin(m_fKillTimes), std::end(m_fKillTimes), 0.0f);
			m_nKills = 0;
			return;
		}
	}
}

// --- Texts

void CEmotionSystem::SetEmotionText(const char* text) {
	if (text) {
		g_pEM->SendHudMessage(text, EMOTION_TEXT_SLOT, NO_ENTITY, m_pPlayer);
	}
}

void CEmotionSystem::ClearEmotionTextSlot() {
	if (m_pPlayer) {
		m_pPlayer->SendToClient(ClientFXRecord(EFX_HUD_CLEAR_QUEUE, NO_ENTITY).SetInfo(EMOTION_TEXT_SLOT));
	}
}

void CEmotionSystem::PrintExpirienceMessage(i32 points) {
	static constexpr i32 SHOW_POINTS = 14;
	if (g_gamemode.Int() != 0 || !m_pPlayer || !m_pPlayer->m_pClientRecord) {
		return;
	}
	gm->SendUniClientFX(m_pPlayer->GetClientNum(), ClientFXRecord(EFX_EMOTION_COMMAND).SetInfo(points).SetEntity(SHOW_POINTS));
}

// --- Saves

void CEmotionSystem::ArchiveTuning(CMedia& media) {
	media.Archive(m_fMaxTimeToIdealAttack);
	for (i32* value : {&m_nMaxMonstersToIdealAttack, &m_nPerLevelBonusPoints, &m_nCurrentBerserkBonusPoints, &m_nCurrentSniperBonusPoints,
	                   &m_nEmotionMonstersKillCounter, &m_nEmotionMonstersKillCurrent}) {
		media.ArchiveUnsigned(*value);
	}
	for (f32* value : {&m_fFactorKick,
	                   &m_fFactorMaxRadius,
	                   &m_fFactorMinRadius,
	                   &m_fHealthRegenerationSpeed,
	                   &m_fHealthRegenerationValue,
	                   &m_fRegenerationSpeed,
	                   &m_fShieldEnergyCost,
	                   &m_fRunEnergyCost,
	                   &m_fStayRegenerationMultiplier,
	                   &m_fDuckRegenerationMultiplier,
	                   &m_fWalkRegenerationMultiplier,
	                   &m_fDuckWalkRegenerationMultiplier,
	                   &m_fJumpRegenerationMultiplier,
	                   &m_fBerserkDeathHitChance,
	                   &m_fBerserkTime,
	                   &m_fBerserkKillTimeScale,
	                   &m_fBerserkKillEntryTime,
	                   &m_fBerserkKillExitTime,
	                   &m_fSniperTime,
	                   &m_fSniperStartTimeScale,
	                   &m_fSniperStartEntryTime,
	                   &m_fSniperStartExitTime,
	                   &m_fSniperTimeScale,
	                   &m_fSniperInnerRadius,
	                   &m_fSniperOuterRadius,
	                   &m_fFireDamageToDeactivateShield,
	                   &m_fFireDamageToEnergyMultiplier,
	                   &m_fFireInactiveTime,
	                   &m_fFireDamage}) {
		media.Archive(*value);
	}
	ArchiveGameSeconds(media, m_fLastFireTime);
	media.Archive(m_fExplodeDamageToDeactivateShield);
	media.Archive(m_fExplodeDamageToEnergyMultiplier);
}

void CEmotionSystem::Archive(CMedia& media) {
	media.ArchiveRaw(m_fKillTimes, sizeof m_fKillTimes);
	media.ArchiveUnsigned(m_nKills);
	media.Require(m_nKills >= 0 && m_nKills <= MOST_KILLS, "number of kills");
	ArchiveTuning(media);
	for (CEmotion* emotion : m_pEmotions) {
		if (emotion) {
			emotion->Archive(media);
		}
	}
}
