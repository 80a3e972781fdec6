#include "game/creatures/player/emotion.h"

#include <algorithm>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

static constexpr i32 NO_COMMAND = -1;

// The effects for the client, in the order of the types.
static constexpr struct {
	const char* name;
	i32 begin, end, progress;
} EMOTIONS[EET_TOTAL] = {
	{"confidence", 2, 3, NO_COMMAND}, {"quiet", 0, 1, NO_COMMAND}, {"berserk", 6, 7, 12},
	{"berserk_welcome", 4, 5, 12},    {"sniper", 10, 11, 13},      {"sniper_welcome", 8, 9, 13},
};

static constexpr const char* EVENT_NAMES[] = {"monster_killed", "monster_killed_headshot", "monster_killed_knife", "damage_accepted",
                                              "miss"};

static constexpr f32 FIRST_FACTORS[EMT_TOTAL] = {10, 1.2f, 4, 0};

CEmotion::CEmotion(CEmotionSystem& system, i32 type) : m_System(system), m_nType(type) {
	for (i32 i = 0; i < EMT_TOTAL; i++) {
		m_Modifiers[i].m_fFactor = FIRST_FACTORS[i];
	}
}

CPlayer* CEmotion::GetPlayer() const {
	return m_System.m_pPlayer;
}

f32 CEmotion::GetTimeLeft() const {
	return m_bActive ? f32(m_fEndTime - GetGameMoment()) : 0;
}

// --- Names

const char* GetEmotionName(i32 type) {
	return type >= 0 && type < EET_TOTAL ? EMOTIONS[type].name : nullptr;
}

i32 GetEmotionTypeByName(const char* name) {
	i32 type = 0;
	while (type < EET_TOTAL && !EqualNoCase(EMOTIONS[type].name, name)) {
		type++;
	}
	return type;
}

i32 GetEmotionEventCount() {
	return std::size(EVENT_NAMES);
}

const char* GetEmotionEventName(i32 event) {
	return event >= 0 && event < GetEmotionEventCount() ? EVENT_NAMES[event] : nullptr;
}

i32 GetEmotionEventByName(const char* name) {
	for (i32 event = 0; event < GetEmotionEventCount(); event++) {
		if (EqualNoCase(EVENT_NAMES[event], name)) {
			return event;
		}
	}
	return ESE_TOTAL;
}

// --- What the client hears

void SendEmotionCommand(const CPlayer* player, i32 command, i32 value) {
	if (!player || !player->m_pClientRecord) {
		return;
	}
	gm->SendUniClientFX(player->GetClientNum(), ClientFXRecord(EFX_EMOTION_COMMAND, value).SetEntity(command));
}

static i32 ToHundredths(f64 seconds) {
	return FloatToInt(seconds * 100);
}

void CEmotion::SendBegin() {
	const auto& row = EMOTIONS[m_nType];
	SendEmotionCommand(GetPlayer(), row.begin, row.progress == NO_COMMAND ? NO_ENTITY : ToHundredths(f64(m_fDuration)));
}

void CEmotion::SendProgress() {
	if (EMOTIONS[m_nType].progress != NO_COMMAND) {
		SendEmotionCommand(GetPlayer(), EMOTIONS[m_nType].progress, ToHundredths(f64(m_fDuration) - (m_fEndTime - GetGameMoment())));
	}
}

void CEmotion::SendEnd() {
	SendEmotionCommand(GetPlayer(), EMOTIONS[m_nType].end, NO_ENTITY);
}

// --- Its time

void CEmotion::Begin(f32 seconds) {
	BeginModifiers(seconds);
	SendBegin();
	if (m_nType == EET_BERSERK_WELCOME) {
		m_System.PrintExpirienceMessage(m_System.m_nCurrentBerserkBonusPoints);
	} else if (m_nType == EET_SNIPER_WELCOME) {
		m_System.PrintExpirienceMessage(m_System.m_nCurrentSniperBonusPoints);
	}
}

void CEmotion::Update() {
	SendProgress();
	UpdateModifiers();
}

void CEmotion::End() {
	EndModifiers();
	SendEnd();
}

static void Report(const char* what, i32 type, const CEmotion& emotion) {
	gm->DPrintf("CEmotion::%s[%d] -> [timer %f, duration %f, terminate %f ]", what, type, GetGameMoment(), f64(emotion.m_fDuration),
	            emotion.m_fEndTime);
}

void CEmotion::BeginModifiers(f32 seconds) {
	g_pEM->SendHudMessage(MakeText("you_got_emotion_%s", EMOTIONS[m_nType].name).text, EMOTION_TEXT_SLOT, NO_ENTITY, GetPlayer());
	m_fDuration = seconds;
	m_fEndTime = GetGameMoment() + f64(seconds);
	gm->DPrintf("Emotion timer on begin %f; duration %f", GetGameMoment(), f64(seconds));
	if (m_bActive) {
		if (g_developer) {
			gm->Printf("Already started");
		}
		return;
	}
	m_bActive = true;
	for (i32 type = 0; type < EMT_TOTAL; type++) {
		if (m_Modifiers[type].m_bEnabled && !m_Modifiers[type].m_bApplied) {
			BeginModifier(type);
		}
	}
	Report("Begin", m_nType, *this);
}

void CEmotion::UpdateModifiers() {
	if (!m_bActive) {
		return;
	}
	CPlayer* player = GetPlayer();
	const TEmotionModifier& health = m_Modifiers[EMT_HEALTH];
	if (player && health.m_bEnabled && health.m_bApplied) {
		player->m_fHealth = std::min(player->m_fHealth + g_pSysTimer->df * health.m_fFactor, player->GetMaxHealth());
	}
	if (player && m_Modifiers[EMT_GODMODE].m_bApplied) {
		player->m_dwMonsterFlags |= MNF_EMOTION_GOD_MODE; // the end of a power-up takes it away
	}
	if (m_fEndTime <= GetGameMoment()) {
		End();
	}
}

void CEmotion::EndModifiers() {
	if (!m_bActive) {
		return;
	}
	gm->DPrintf("Emotion timer on end %f ", GetGameMoment());
	for (i32 type = 0; type < EMT_TOTAL; type++) {
		if (m_Modifiers[type].m_bEnabled && m_Modifiers[type].m_bApplied) {
			EndModifier(type);
		}
	}
	m_bActive = false;
	Report("End", m_nType, *this);
	if (GetPlayer()) {
		CLuaScript::OnEmotionEnd(m_nType, *GetPlayer());
	}
}

// --- Modifiers

void CEmotion::AddModifier(i32 type, f32 factor) {
	if (type < 0 || type >= EMT_TOTAL) {
		return;
	}
	TEmotionModifier& modifier = m_Modifiers[type];
	if (m_bActive && modifier.m_bApplied) {
		EndModifier(type);
	}
	modifier.m_fFactor = factor;
	modifier.m_bEnabled = true;
	if (m_bActive) {
		BeginModifier(type);
		modifier.m_bApplied = true;
	}
}

// The health modifier only works once a script has added it again.
void CEmotion::BeginModifier(i32 type) {
	TEmotionModifier& modifier = m_Modifiers[type];
	CPlayer* player = GetPlayer();
	const f32 factor = modifier.m_fFactor;
	modifier.m_bApplied = type != EMT_HEALTH;
	if (type == EMT_HEALTH) {
		modifier.m_fBeginTime = GetGameMoment();
	} else if (!player) {
		return;
	} else if (type == EMT_GODMODE) {
		player->m_dwMonsterFlags |= MNF_EMOTION_GOD_MODE;
	} else if (factor != 0 && type == EMT_ARMOR) {
		player->SetArmorMult(player->GetArmorMult() * factor);
	} else if (factor != 0) {
		gm->DPrintf("CEmotionModifierDamageMult::Begin -> [%f, %f ]", f64(player->GetDamageMult()), f64(factor));
		player->SetDamageMult(player->GetDamageMult() * factor);
	}
}

void CEmotion::EndModifier(i32 type) {
	TEmotionModifier& modifier = m_Modifiers[type];
	CPlayer* player = GetPlayer();
	const f32 factor = modifier.m_fFactor;
	modifier.m_bApplied = false;
	if (!player) {
		return;
	}
	if (type == EMT_GODMODE && !IsGodModeShared()) {
		player->m_dwMonsterFlags &= ~u32(MNF_EMOTION_GOD_MODE);
	} else if (type == EMT_ARMOR && factor != 0) {
		player->SetArmorMult(player->GetArmorMult() / factor);
	} else if (type == EMT_DAMAGE && factor != 0) {
		const f32 before = player->GetDamageMult();
		player->SetDamageMult(before / factor);
		gm->DPrintf("CEmotionModifierDamageMult::End -> [%f, %f ] = %f", f64(before), f64(factor), f64(player->GetDamageMult()));
	}
}

// Whether a power-up or another emotion still makes the player invulnerable.
bool CEmotion::IsGodModeShared() const {
	if (GetPlayer()->m_TimedEffects[PUT_INVULNERABILITY].bActive) {
		return true;
	}
	for (i32 type = 0; type < EET_TOTAL; type++) {
		const CEmotion* other = m_System.GetEmotion(type);
		if (other && other != this && other->m_bActive && other->m_Modifiers[EMT_GODMODE].m_bApplied) {
			return true;
		}
	}
	return false;
}

// --- Saves

void CEmotion::Archive(CMedia& media) {
	static constexpr i32 APPLIED = 1, ENABLED = 2;
	ArchiveGameSeconds(media, m_fEndTime);
	media.Archive(m_fDuration);
	media.Archive(m_bActive);
	for (i32 type = 0; type < EMT_TOTAL; type++) {
		TEmotionModifier& modifier = m_Modifiers[type];
		i32 savedType = type;
		i32 flags = modifier.m_bApplied * APPLIED | modifier.m_bEnabled * ENABLED;
		media.ArchiveUnsigned(savedType);
		media.Archive(flags);
		media.Archive(modifier.m_fFactor);
		modifier.m_bApplied = flags & APPLIED;
		modifier.m_bEnabled = flags & ENABLED;
		if (type == EMT_HEALTH) {
			ArchiveGameSeconds(media, modifier.m_fBeginTime);
		}
	}
}
