// The player's shield, emotions and skills, for trying them out. The skills form spends its points here, too.
#include <cstring>

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/text.h"
#include "game/console/command_tools.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/emotion.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

static CPlayer* AsPlayer(CEntity* entity) {
	return entity && entity->m_dwType == ET_PLAYER ? static_cast<CPlayer*>(entity) : nullptr;
}

static CPlayer* GetFirstPlayer() {
	return AsPlayer(g_pEM ? g_pEM->GetLocalPlayer() : nullptr);
}

static char GetLetter(const CVarsContainer& words, i32 word) {
	return LowerCase(words.GetString(word)[0]);
}

static void PrintUnknownLetter(const CVarsContainer& words, i32 word) {
	gm->Printf("unknown char '%c'", words.GetString(word)[0]);
}

// --- Shield

// Takes the place of a creature whose energy the field uses. The energy that one field leaves is there for the next.
class CDebugStatisOwner final : public CStatisOwner {
public:
	void SetEnergy(f32 energy) override { m_fEnergy = energy; }
	f32 GetEnergy() override { return m_fEnergy; }
	f32 GetMaxEnergy() override { return MOST; }

private:
	static constexpr f32 MOST = 100;
	f32 m_fEnergy = MOST;
};

void Cmd_start_statis(CVarsContainer& words) {
	static CDebugStatisOwner s_Owner;
	CEntity* entity = GetDebugEntity();
	if (!entity || !g_pStatisManager) {
		gm->Printf("Debugged entity is not set");
		return;
	}
	CStatisParameters field;
	field.m_pOwner = &s_Owner;
	if (words.count > 1) {
		s_Owner.SetEnergy(words.GetFloat(1));
	}
	f32* const values[] = {&field.m_fMinRadius, &field.m_fMaxRadius, &field.m_fKick};
	for (i32 i = 0; i < 3 && words.count > i + 2; i++) {
		*values[i] = words.GetFloat(i + 2);
	}
	g_pStatisManager->Start(entity, field);
	gm->Printf("Start debug statis");
}

// --- Emotions

void Cmd_test_emotion(CVarsContainer& words) {
	if (!HasWords(words, 2, "Emotion name and emotion time needed")) {
		return;
	}
	if (CPlayer* player = GetFirstPlayer()) {
		player->m_EmotionSystem.ActivateEmotion(GetEmotionTypeByName(words.GetString(1)), words.GetFloat(2));
	}
}

static void PrintEmotionUsage() {
	PrintLines({
		"Usage : ",
		"controling emotions",
		"emotion_ctrl e a name duration - activate emotion with name",
		"emotion_ctrl e d _name_ - deactivate emotion with name",
		"emotion_ctrl e t _name_ - test emotion with name",
		"emotion_ctrl e l - list aviable emotion names",
		"controling emotion state",
		"emotion_ctrl s q int - set m_nQuietCounter counter",
		"emotion_ctrl s c int - set m_nConfidenceCounter counter",
		"emotion_ctrl s e int - set m_nPsychicEnergy counter",
		"emotion_ctrl s m int - set m_nMaxPsychicEnergy counter",
		"emotion_ctrl s l - list state",
		"script",
		"emotion_ctrl r - reload script file",
		"send emotion event",
		"emotion_ctrl h name - send emotion to player",
	});
}

static void RestartEmotions(CEmotionSystem& system) {
	if (!g_pLuaScript || g_pLuaScript->RunFile("scripts/emotion_system.lua") != LS_DONE) {
		gm->Printf("error loading emotion system script file");
		return;
	}
	system.Reset();
	gm->Printf("Emotion system restarted. ideal attack params %d monsters for %f time", system.m_nMaxMonstersToIdealAttack,
	           f64(system.m_fMaxTimeToIdealAttack));
}

// Reads a name or a number. A word that only looks like a number counts as 0.
static i32 ReadEmotionEvent(const char* text) {
	const i32 event = GetEmotionEventByName(text);
	const bool isNumber = ParseFloat(text) != 0 || std::strspn(text, "\t +-.0123456789abcdefABCDEF") == std::strlen(text);
	return event == ESE_TOTAL && isNumber ? ParseInt(text) : event;
}

static void SendEmotionEvent(CEmotionSystem& system, const char* text) {
	const i32 event = ReadEmotionEvent(text);
	if (event != ESE_TOTAL) {
		system.ProcessEmotionEvent(event);
		return;
	}
	gm->Printf("unknnown emotion event");
	for (i32 i = 0; i < GetEmotionEventCount(); i++) {
		gm->Printf("emotion name \"%s\", id %d", GetEmotionEventName(i), i);
	}
}

static void ListEmotions(CEmotionSystem& system) {
	gm->Printf("Listing of aviable emotions, count %d", EET_TOTAL);
	for (i32 type = 0; type < EET_TOTAL; type++) {
		const f64 left = system.GetEmotionTimeLeft(type);
		if (left > 0) {
			gm->Printf("Emotion Name \"%s\", with id %d, is active, %f time left", GetEmotionName(type), type, left);
		} else {
			gm->Printf("Emotion Name \"%s\", with id %d, is not active", GetEmotionName(type), type);
		}
	}
}

static void ControlEmotion(CEmotionSystem& system, const CVarsContainer& words) {
	static constexpr f32 USUAL_TIME = 10;
	const char letter = GetLetter(words, 2), *name = words.GetString(3);
	if (letter == 'l') {
		ListEmotions(system);
		return;
	}
	if (letter != 't' && letter != 'd' && letter != 'a') {
		PrintUnknownLetter(words, 2);
		return;
	}
	const i32 type = GetEmotionTypeByName(name);
	if (type == EET_TOTAL) {
		gm->Printf("Invalid Emotion Name \"%s\", see names list", name);
	} else if (letter == 'd') {
		system.DeActivateEmotion(type);
	} else if (letter == 'a') {
		system.ActivateEmotion(type, words.count > 4 ? words.GetFloat(4) : USUAL_TIME);
	} else if (const f64 left = system.GetEmotionTimeLeft(type); left > 0) {
		gm->Printf("Emotion with name \"%s\" is active, %f time left", name, left);
	} else {
		gm->Printf("Emotion with name \"%s\" is not active", name);
	}
}

static void ControlStatus(TEmotionStatus& status, const CVarsContainer& words) {
	const char letter = GetLetter(words, 2);
	const i32 value = words.GetInt(3);
	if (letter == 'l') {
		gm->Printf("Listiong Status of player emotions");
		gm->Printf("m_nHeadshotCounter %d", status.m_nHeadshotCounter);
		gm->Printf("m_nKnifehitCounter %d", status.m_nKnifeHitCounter);
		gm->Printf("m_nMaxPsychicEnergy %d", FloatToInt(status.m_nMaxPsychicEnergy));
		gm->Printf("m_nPsychicEnergy %d", FloatToInt(status.m_nPsychicEnergy));
	} else if (letter != 'm' && letter != 'e' && letter != 'k' && letter != 'h') {
		PrintUnknownLetter(words, 2);
	} else if (!HasWords(words, 3, "integer expected, not enougth params")) {
		return;
	} else if (letter == 'm') {
		status.m_nMaxPsychicEnergy = f32(value);
	} else if (letter == 'e') {
		status.m_nPsychicEnergy = f32(value);
	} else {
		(letter == 'k' ? status.m_nKnifeHitCounter : status.m_nHeadshotCounter) = value;
	}
}

void Cmd_emotion_ctrl(CVarsContainer& words) {
	CPlayer* player = GetFirstPlayer();
	if (!player) {
		gm->Printf("client not found");
		return;
	}
	const char letter = GetLetter(words, 1);
	if (letter == 'r') {
		RestartEmotions(player->m_EmotionSystem);
	} else if (letter == 'h') {
		SendEmotionEvent(player->m_EmotionSystem, words.GetString(2));
	} else if (words.count <= 2) {
		PrintEmotionUsage();
	} else if (letter == 'e') {
		ControlEmotion(player->m_EmotionSystem, words);
	} else if (letter == 's') {
		ControlStatus(player->m_EmotionStatus, words);
	} else {
		PrintUnknownLetter(words, 1);
	}
}

// --- Skills

static i32 GetSkillByName(const char* name) {
	i32 skill = 0;
	while (skill < RPG_TOTAL && std::strcmp(RPG_SKILL_NAMES[skill], name) != 0) {
		skill++;
	}
	return skill;
}

static void ShowSkillsToTry(CPlayer* player) {
	static constexpr i32 POINTS = 75;
	const auto control = [player](const char* command, const char* text) { g_pEM->ControlForm(player, true, "skills", command, text); };
	control("activate", "");
	for (i32 skill = 0; skill < RPG_TOTAL; skill++) {
		control("set_control_prop", MakeText("%s_progress stop_value %d", RPG_SKILL_NAMES[skill], 0).text);
		control("set_control_prop",
		        MakeText("%s_progress cur_value_rel %.3f", RPG_SKILL_NAMES[skill], f64(player->m_RPGStats.Get(skill))).text);
	}
	control("set_control_prop", MakeText("bonus_points text %d", POINTS).text);
}

void Cmd_test_rpg(CVarsContainer& words) {
	CPlayer* player = GetFirstPlayer();
	if (!player) {
		return;
	}
	if (words.count <= 1) {
		ShowSkillsToTry(player);
		return;
	}
	const char* name = words.GetString(1);
	const i32 skill = GetSkillByName(name);
	if (skill == RPG_TOTAL) {
		gm->Printf("invalid skill name: %s", name);
		return;
	}
	if (words.count > 2) {
		player->m_RPGStats.Set(skill, words.GetFloat(2));
	}
	gm->Printf("skill: %s, value: %.3f", name, f64(player->m_RPGStats.Get(skill)));
}

// The client's skills form sends this for each skill, and for the remaining points.
void Cmd_set_rpg_value(CVarsContainer& words) {
	CPlayer* player = words.count > 3 && g_pEM ? AsPlayer(g_pEM->GetEntityAt(words.GetInt(1))) : nullptr;
	if (!player) {
		return;
	}
	const char* name = words.GetString(2);
	if (std::strcmp(name, "##points") == 0) {
		player->m_EmotionStatus.m_nBonusPoints = words.GetInt(3);
	} else {
		player->m_RPGStats.Set(GetSkillByName(name), words.GetFloat(3));
	}
}
