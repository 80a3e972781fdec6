// The course of a mission, and files to be read again.
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/creatures/player/player.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/level/level_state.h"
#include "game/scripting/lua/lua_script.h"

void Cmd_update_compas_mark(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: update_compas_mark entity_name flags")) {
		return;
	}
	const char* name = words.GetString(1);
	const CEntity* entity = g_pEM->FindEntityByName(name);
	if (!entity) {
		gm->Printf("Error ! Entity with name '%s' not found.", name);
		return;
	}
	const QVec3& place = entity->origin;
	g_pEM->UpdateCompasData(place.x, place.y, place.z, entity->m_nUID, entity->dwNumber, words.GetInt(2));
}

void Cmd_update_mission_timer(CVarsContainer& words) {
	if (HasWords(words, 2, "Usage: time_left flags")) {
		g_pEM->SetMissionTimer(words.GetFloat(1), words.GetInt(2));
	}
}

void Cmd_update_help_hud_item(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: slot_id( 0..n : Objective, help, dialog ) help_text")) {
		return;
	}
	const CEntity* player = g_pEM->GetLocalPlayer();
	g_pEM->SendHudMessage(words.GetString(2), words.GetInt(1), player ? player->dwNumber : NO_ENTITY, nullptr);
}

void Cmd_lua_script_run(CVarsContainer& words) {
	// Scripts stand still while the level is edited.
	if (g_pEntityEditor || !HasWords(words, 1, "Usage: lua_script_run <filename>")) {
		return;
	}
	const std::string path = std::string(GetMapDirectory()) + "/lua/" + words.GetString(1);
	if (g_pLuaScript) {
		g_pLuaScript->RunFile(path.c_str());
	}
}

void Cmd_lua_script_temp(CVarsContainer& words) {
	if (words.count > 2 && g_pLuaScript) {
		g_pLuaScript->AcceptDialog(words.GetString(1), words.GetInt(2));
	}
}

void Cmd_weapon_reset_config_files(CVarsContainer& words) {
	g_pEM->ResetWeaponConfigs();
}

void Cmd_reload_wpn_scripts(CVarsContainer& words) {
	CEntity* entity = GetCommandEntity();
	if (entity && entity->m_dwType == ET_PLAYER && !(entity->m_dwState & ESB_DYING)) {
		static_cast<CPlayer*>(entity)->ReloadWeapons();
	}
}

COMMAND_NOT_AVAILABLE(update_game_item)
COMMAND_NOT_AVAILABLE(game_finish)
COMMAND_NOT_AVAILABLE(weapon_hit_chance)
COMMAND_NOT_AVAILABLE(show_precached_weapons)
