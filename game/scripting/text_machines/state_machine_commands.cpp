// What the commands of a script do, except for those that only post an event.
#include <cstring>
#include <functional>
#include <string_view>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/console.h"
#include "engine/game_import.h"
#include "engine/text.h"
#include "game/clients/player_messages.h"
#include "game/console/command_tools.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event_names.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entry/module.h"
#include "game/scripting/sm_vars.h"
#include "game/scripting/text_machines/sm_arguments.h"
#include "game/scripting/text_machines/sm_event_commands.h"
#include "game/scripting/text_machines/sm_scheduler.h"
#include "game/scripting/text_machines/state_machine.h"

// --- Clients

static void SendFX(i32 type, i32 originator) {
	gm->SendClientFX(ClientFXRecord(type, originator));
}

static void SendTextFX(i32 type, i32 originator, const char* text) {
	gm->SendClientFX(ClientFXRecord(type, originator).SetText(text));
}

static i32 HashName(const char* name) {
	return i32(std::hash<std::string_view>()(name));
}

static void StartStream(const char* name, i32 info) {
	g_pEM->SendLasting({LFX_MUSIC, {}, HashName(name), ClientFXRecord(EFX_STREAMCTRL, 1).SetInfo(info).SetText(name)});
}

static void EndStream(const char* name, i32 originator) {
	g_pEM->SendLasting({LFX_MUSIC, {}, HashName(name), ClientFXRecord(EFX_STREAMCTRL, originator).SetText(name)}, true);
}

static void HideRoom(const char* name, bool hide) {
	const i32 room = g_pEM->FindRoomByName(name);
	if (room == -1) {
		gm->Warning(0, "Error!!! %s: room '%s' not found", hide ? "HIDEROOM" : "UNHIDEROOM", name);
		return;
	}
	const ClientFXRecord fx = ClientFXRecord(EFX_HIDEROOM, room).SetInfo(hide);
	g_pEM->SendLasting({LFX_HIDDEN_ROOM, {}, room, fx}, !hide);
}

static void HideBrush(const char* name, bool hide) {
	const ClientFXRecord fx = ClientFXRecord(EFX_HIDEBRUSH, hide).SetText(name);
	g_pEM->SendLasting({LFX_HIDDEN_BRUSH, {}, HashName(name), fx}, !hide);
}

// The lowest bit is the direction, the others are the kind.
static void Fade(i32 mode, i32 milliseconds) {
	gm->SendClientFX(ClientFXRecord(mode & 1 ? EFX_FADEIN : EFX_FADEOUT).SetInfo(mode >> 1).SetOrigin({f32(milliseconds * 0.001), 0, 0}));
}

// --- Variables

static const char* GetText(const char* variable) {
	const char* text = "";
	g_pSMVars->GetVarS(variable, &text);
	return text;
}

// When the result would be too long, the variable stays unchanged.
static void Concat(const char* variable, const char* end) {
	TShortString joined;
	joined.Set(GetText(variable));
	if (joined.length + std::strlen(end) < sizeof joined.text - 1) {
		std::strcpy(joined.text + joined.length, end);
	}
	g_pSMVars->SetVar(variable, joined.text);
}

static void ExecVariableCommand(i32 code, const SMArguments& given, CSMObject& object) {
	const char* name = given.Text(0);
	switch (code) {
	case SM_var:
		g_pSMVars->AddVar(name, NO_ENTITY);
		g_pSMVars->SetVar(name, given.Text(1));
		break;
	case SM_var_add: g_pSMVars->SetVar(name, i32(u32(g_pSMVars->GetVarN(name)) + u32(given.Number(1)))); break;
	case SM_var_add_var: g_pSMVars->SetVar(name, i32(u32(g_pSMVars->GetVarN(name)) + u32(g_pSMVars->GetVarN(given.Text(1))))); break;
	case SM_var_set: g_pSMVars->SetVar(name, given.Text(1)); break;
	case SM_var_concat: Concat(name, given.Text(1)); break;
	case SM_var_concat_var: Concat(name, GetText(given.Text(1))); break;
	case SM_printvar: object.DebugPrintf("%s = %d (%f)", name, g_pSMVars->GetVarN(name), g_pSMVars->GetVarF(name)); break;
	}
}

// --- Entities, rooms and events

static void WakeUp(const char* name, CSMObject& object) {
	CSMObject* sleeper = std::strcmp(name, "$self") ? g_pEM->FindEntityByName(name) : &object;
	if (sleeper) {
		sleeper->Post(NewEvent(ET_ForceWakeUp));
	} else {
		gm->Printf("Can't find monster '%s' to wake up", name);
	}
}

static void PostDamage(CSMObject& victim, i32 amount, const char* attacker, const char* flags, i32 number) {
	victim.Post(MakeEvent(ET_ScriptedDamage, g_pEM->FindEntityIndexByName(attacker), f32(amount), flags, f32(number)));
}

static void DeleteEnemy(const char* name, CSMObject& object) {
	const CEntity* enemy = g_pEM->FindEntityByName(name);
	if (enemy) {
		object.Post(MakeEvent(ET_DeleteEnemy, i32(enemy->m_nUID)));
	} else {
		gm->Printf("Can't find entity '%s' to delete it", name);
	}
}

static void PostWithInt(CSMObject& object, EventId id, i32 value) {
	object.Post(MakeEvent(id, value));
}

static void PostNamedEvent(const char* name, const char* words, CSMObject& object) {
	EventPtr event = NewEventByName(name);
	if (!event) {
		gm->Warning(0, "Invalid event name '%s'", name);
		return;
	}
	event->args.Tokenize(words);
	object.Post(std::move(event));
}

static void PostEventToRoom(const char* roomName, const char* eventName, const char* types, const char* words) {
	EventPtr event = NewEventByName(eventName);
	const i32 room = g_pEM->FindRoomByName(roomName);
	if (room == -1) {
		gm->Warning(0, "SM command 'posteventtoroom' error: room '%s' does not exist", roomName);
	} else if (event) {
		CVarsContainer keywords;
		keywords.Tokenize(types);
		event->args.Tokenize(words);
		g_pEM->m_Rooms[room].PostEventToEntities(std::move(event), g_pEM->GetTypeMaskFromList(&keywords));
	}
}

static void HitEffect(const char* surface, CSMObject& object) {
	if (IPhysicSurfaces* surfaces = GetPhysicWorld()) {
		PostWithInt(object, ET_HitEffect, surfaces->GetSurfaceEffect(surfaces->FindSurface(surface)));
	}
}

static void TurnScripted(bool on, CSMObject& object) {
	object.Post(MakeEvent(ET_ScriptTurnScripted, -1, on ? "on" : "off"));
}

static void TurnCorpse(i32 value, CSMObject& object) {
	object.Send(MakeEvent(ET_ScriptTurnCorpse, value));
}

// --- The game

static void PrintDebugText(const char* text, CSMObject& object) {
	if (!g_developer) {
		return;
	}
	object.DebugPrintf("%s", text);
	if (game_log_sm && g_pSMScheduler) {
		g_pSMScheduler->Trace(text);
	}
}

static void SetConsoleVariable(const char* name, const char* value) {
	if (gm->pConsole->FindVariable(name)) {
		gm->pConsole->SetVariableString(name, value);
	} else {
		gm->Printf("SetCVar: %s is not a valid var name", name);
	}
}

static void EndGame(const char* message) {
	if (g_gamemode) {
		gm->Printf("GameOver sm command can only be used in single-player mode");
		return;
	}
	gm->pConsole->SetVariableString("game_endmessage", message);
	CEntity* player = g_pEM->GetLocalPlayer();
	if (player) {
		player->Send(NewDamage(NO_ENTITY, NO_ENTITY, 10000, MOD_FORCED_DEATH));
	}
}

static void ExecTimerCommand(i32 code, const char* name) {
	if (!g_pSMScheduler) {
		return;
	}
	if (code == SM_addtimer) {
		g_pSMScheduler->AddTimer(name);
	} else {
		g_pSMScheduler->DeleteTimer(name);
	}
}

static void StopScene() {
	if (CEntity* camera = g_pEM->GetEntityAt(g_pEM->m_nCutsceneCamera)) {
		PostWithInt(*camera, ET_SetScriptCam, 0);
	}
}

// --- All of them

// Runs the command that follows for the named entity. If that entity doesn't exist, the command is skipped, because it
// isn't meant for the script's own object.
void CStateMachine::ExecEntityCommand(const char* name, SMWordList& list, const SMState& state) {
	CEntity* entity = g_pEM->FindEntityByName(name);
	if (!entity) {
		gm->Printf("[Warning] Entity \"%s\" not found!", name);
	}
	if (list.cursor >= list.count || list.words[list.cursor] == SMWordList::END) {
		return;
	}
	const i32 code = list.Read();
	if (entity) {
		ExecCommand(code, list, state, *entity);
	} else if (const SMToken* token = FindSMToken(code)) {
		list.cursor += token->CountArguments();
	}
}

void CStateMachine::ExecCommand(i32 code, SMWordList& list, const SMState& state, CSMObject& object) {
	const SMToken* token = FindSMToken(code);
	if (!token) {
		return;
	}
	const SMArguments given(*token, list, state);
	if (PostEventCommand(code, given, object)) {
		return;
	}
	switch (code) {
	case SM_start_stream: StartStream(given.Text(0), given.Number(1)); break;
	case SM_stop_stream: EndStream(given.Text(0), 0); break;
	case SM_precache_stream: SendTextFX(EFX_STREAMCTRL, 2, given.Text(0)); break;
	case SM_unload_stream: EndStream(given.Text(0), 3); break;
	case SM_pause_track: SendFX(EFX_AUDIOCTRL, given.Number(0) == 0); break;
	case SM_hidebrush: HideBrush(given.Text(0), true); break;
	case SM_unhidebrush: HideBrush(given.Text(0), false); break;
	case SM_hideroom: HideRoom(given.Text(0), true); break;
	case SM_unhideroom: HideRoom(given.Text(0), false); break;
	case SM_fade: Fade(given.Number(0), given.Number(1)); break;
	case SM_scripttext: SendTextFX(EFX_SCRIPT_PLACE_MSG, NO_ENTITY, given.Text(0)); break;
	case SM_total_fade: SendFX(EFX_FADETOTAL, given.Number(0)); break;
	case SM_radio_sound: SendRadioToPlayers(given.Text(0), 1); break;

	case SM_var:
	case SM_var_add:
	case SM_var_add_var:
	case SM_var_set:
	case SM_var_concat:
	case SM_var_concat_var:
	case SM_printvar:
		if (g_pSMVars) {
			ExecVariableCommand(code, given, object);
		}
		break;
	case SM_addtimer:
	case SM_deltimer: ExecTimerCommand(code, given.Text(0)); break;
	case SM_end_thread: m_bFinished = true; break;

	case SM_debugprint: PrintDebugText(given.Text(0), object); break;
	case SM_levelresult: gm->pConsole->SetVariableInt("sv_levelresult", given.Number(0)); break;
	case SM_setcvar: SetConsoleVariable(given.Text(0), given.Text(1)); break;
	case SM_execute: RunOwnLine(given.Text(0), EXEC_NOW); break;
	case SM_ai_pause: HoldAI(given.Number(0) != 0); break;
	case SM_enable_scene: g_pEM->SetCutsceneCamera(object.GetEntityIndex()); break;
	case SM_stop_scene: StopScene(); break;
	case SM_game_over: EndGame(given.Text(0)); break;

	case SM_turn_scripted: TurnScripted(given.Number(0) != 0, object); break;
	case SM_corpse: TurnCorpse(given.Number(0), object); break;
	case SM_selfdamage: PostDamage(object, given.Number(0), given.Text(1), given.Text(2), given.Number(3)); break;
	case SM_damage:
		if (CEntity* victim = g_pEM->FindEntityByName(given.Text(0))) {
			PostDamage(*victim, given.Number(1), given.Text(2), given.Text(3), given.Number(4));
		} else {
			gm->Printf("Can't find entity '%s' to damage it", given.Text(0));
		}
		break;
	case SM_wake_up: WakeUp(given.Text(0), object); break;
	case SM_deleteenemy: DeleteEnemy(given.Text(0), object); break;
	case SM_entity_cmd: ExecEntityCommand(given.Text(0), list, state); break;
	case SM_postevent: PostNamedEvent(given.Text(0), given.Text(1), object); break;
	case SM_initservercommand: object.Post(NewEventFromLine(given.Text(0))); break;
	case SM_posteventtoroom: PostEventToRoom(given.Text(0), given.Text(1), given.Text(2), given.Text(3)); break;
	case SM_hit_effect: HitEffect(given.Text(0), object); break;
	}
}
