// The mission's timer and end, cutscenes, and the forms that players see afterwards.
#include <algorithm>

#include "engine/client_effects.h"
#include "engine/console.h"
#include "engine/game_import.h"
#include "engine/number_text.h"
#include "game/clients/hud_constants.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/creatures/player/player.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"

// The result of the mission; sv_levelresult gives it to the host.
enum MissionState : i32 {
	MIS_RUNNING = 0,
	MIS_ENDED = 3,
	MIS_COMPLETED = 4, // with the skills form
	MIS_FAILED = 5,    // final
};

void CEntityManager::ControlForm(CEntity* entity, const bool& reliable, const char* form, const char* command, const char* text) {
	if (entity && !entity->m_pClientRecord) {
		gm->Warning(0, "Tries to control form for non-client entity!!");
		return;
	}
	gm->WriteFormMessage(form, command, text);
	SendMessage(entity, reliable);
}

bool CEntityManager::IsMissionEnding() {
	return m_nMissionCountdown != -1 || m_nMissionState != MIS_RUNNING;
}

bool CEntityManager::IsSavingAllowed() {
	if (g_gamemode.Int() != 0 || IsMissionEnding() || !CLuaScript::IsSavingAllowed()) {
		return false;
	}
	const char* reason = nullptr;
	if (g_pEntityEditor) {
		reason = "Placeholders of the entity editor stand for the level's objects.";
	} else if (IsCutsceneCameraActive()) {
		reason = "Playing cutscene.";
	} else if (m_pClients->GetUsedCount() > 1) {
		reason = "WARNING: more than 1 client in singleplayer";
	} else if (m_pClients->GetUsedCount() == 0) {
		reason = "WARNING: attempting to save without active clients";
	} else if (const CEntity* player = GetLocalPlayer(); !player) {
		reason = "WARNING: Client0 does not exist!";
	} else if (player->m_dwState & ESB_DYING) {
		reason = "Player is dead.";
	}
	if (reason) {
		gm->Printf("%s", reason);
	}
	return !reason;
}

// The progress bars of the skills form, in the order of the skills.
static constexpr const char* SKILL_BARS[RPG_TOTAL] = {"health_progress", "energy_progress",   "shield_progress",
                                                      "speed_progress",  "accuracy_progress", "emotion_time_progress"};

static void ShowSkills(CEntityManager& em, CPlayer* player) {
	const bool reliable = true;
	TEmotionStatus& status = player->m_EmotionStatus;
	status.m_nBonusPoints += player->m_EmotionSystem.m_nPerLevelBonusPoints;
	em.ControlForm(player, reliable, "skills", "activate", "");
	for (i32 skill = 0; skill < RPG_TOTAL; skill++) {
		const f64 value = player->m_RPGStats.Get(skill);
		for (const char* format : {"%s stop_value_rel %.3f", "%s cur_value_rel %.3f"}) {
			em.ControlForm(player, reliable, "skills", "set_control_prop", MakeText(format, SKILL_BARS[skill], value).text);
		}
	}
	em.ControlForm(player, reliable, "skills", "set_control_prop", MakeText("bonus_points text %d", status.m_nBonusPoints).text);
}

void CEntityManager::ShowSkillsForm() {
	if (m_nMissionState == MIS_FAILED) {
		gm->SendClientFX(ClientFXRecord(EFX_QUICKFAILED));
		return;
	}
	if (m_nMissionState == MIS_COMPLETED && g_gamemode.Int() == 0) {
		CEntity* player = GetLocalPlayer();
		if (!player || player->m_dwType != ET_PLAYER) {
			return;
		}
		ShowSkills(*this, static_cast<CPlayer*>(player));
	}
	gm->pCmd->ExecuteText("togglemenu", EXEC_APPEND);
}

void CEntityManager::SetMissionTimer(f32 seconds, i32 flags) {
	m_fMissionTimeLeft = seconds;
	m_nMissionTimerFlags = flags;
	m_fMissionNextSend = f32(GetScriptMoment()) - 1; // at once
	UpdateMissionTimer(0);
}

static void SendMissionTimer(f32 seconds, i32 flags) {
	gm->SendClientFX(ClientFXRecord(EFX_MISSION_TIMER_CONTROL).SetInfo(flags).SetEntity(FloatToInt(seconds * 1000)).SetExtra(0, 1, 2));
}

void CEntityManager::UpdateMissionTimer(i32) {
	const bool runs = m_nMissionTimerFlags & MST_ENABLED, singlePlayer = g_gamemode.Int() == 0;
	if (!runs && !singlePlayer) {
		return;
	}
	// Other players are told every one to two seconds.
	if (singlePlayer || GetScriptMoment() > m_fMissionNextSend) {
		m_fMissionNextSend = f32(GetScriptMoment() + 1 + f64(RandomPart()));
		SendMissionTimer(m_fMissionTimeLeft, m_nMissionTimerFlags);
	}
	if (!runs) {
		return;
	}
	m_fMissionTimeLeft -= g_pSysTimer->df;
	if (m_fMissionTimeLeft < 0) {
		m_fMissionTimeLeft = 0;
		m_nMissionTimerFlags &= ~MST_ENABLED;
		CLuaScript::OnGameTimerEnd();
	}
}

void CEntityManager::SendFade(ScreenFade fade, i32 milliseconds) {
	static constexpr i32 USUAL_TIME = 1000;
	const ClientFXRecord fx = ClientFXRecord(EFX_FADE_CTRL).SetInfo(fade).SetEntity(USUAL_TIME << 16 | (milliseconds & 0xFFFF));
	SendLasting({LFX_FADE, {}, 0, fx}, fade == FADE_IN);
}

void CEntityManager::CompleteMission(i32 result, const char* reason, i32 delay, const char* nextMap) {
	if (m_nMissionState == MIS_FAILED) {
		return;
	}
	delay = std::max(delay, 0); // -1 would mean that the mission isn't about to end
	SendFade(FADE_OUT, delay);
	m_nMissionCountdown = delay;
	m_CompletionReason.Set(reason);
	m_NextMap.Set(nextMap);
	if (result >= 0 && result <= 2) {
		m_nMissionState = MIS_ENDED + result;
	}
	gm->DPrintf("CEntityManager::CompleteMission called (%d %s %d %s)", result, m_CompletionReason.text, delay, m_NextMap.text);
}

// Players are hidden while the camera of a cutscene replaces their eyes.
static void HidePlayers(bool hide) {
	for (CEntity* player : g_pEM->m_Entities) {
		if ((player->m_dwType & ET_PLAYER) && !(player->m_dwState & ESB_DYING)) {
			player->SetFlags(hide || player->GetMonster()->IsHiddenByVehicle(), EF_HIDDEN);
			player->dwFlags |= EF_TELEPORTED;
			player->NotifyPositionJump(CEntity::JUMP_FRAMES);
		}
	}
}

void CEntityManager::SetCutsceneCamera(i32 entity) {
	if (game_debug_scripts) {
		return;
	}
	const bool wasSet = m_nCutsceneCamera != NO_ENTITY, isSet = entity != NO_ENTITY;
	if (wasSet != isSet) {
		gm->SendClientFX(ClientFXRecord(EFX_AUDIOCTRL, isSet ? 0 : 1));
		HidePlayers(isSet);
	}
	m_nCutsceneCamera = entity;
	if (CVarRecord* wish = sv_wish_to_break_cutscene.Record()) {
		wish->SetInt(0);
	}
}
