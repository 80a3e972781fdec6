// The course of a mission, and commands that read files again.
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/core/level_state.h"
#include "game/creatures/player/player.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon_manager.h"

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

enum GameItemMode : i32 { GIM_REMOVE, GIM_ADD, GIM_TEST, GIM_DEACTIVATE, GIM_ACTIVATE, GIM_TEST_ACTIVE };

static void ControlGameItem(CEntity& entity, const char* item, i32 mode) {
	switch (mode) {
	case GIM_REMOVE: entity.RemoveGameItem(item); break;
	case GIM_ADD: entity.AddGameItem(item); break;
	case GIM_TEST: gm->Printf("%s", entity.HasGameItem(item) ? "item_present" : "item_not_present"); break;
	case GIM_DEACTIVATE: entity.DeActivateGameItem(item); break;
	case GIM_ACTIVATE: entity.ActivateGameItem(item); break;
	case GIM_TEST_ACTIVE: gm->Printf("%s", entity.IsGameItemActive(item) ? "item_active" : "item_not_active"); break;
	default: gm->Printf("Error !, unrecognized command.");
	}
}

void Cmd_update_game_item(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: update_game_item <entity_name> item_name (0=remove,1=add,2=test(default))")) {
		return;
	}
	CEntity* entity = g_pEM->FindEntityByName(words.GetString(1));
	if (!entity) {
		gm->Printf("assuming default client");
		entity = g_pEM->GetLocalPlayer();
	}
	if (entity) {
		ControlGameItem(*entity, words.GetString(2), words.count > 3 ? words.GetInt(3) : i32(GIM_TEST));
	} else {
		gm->Printf("Error ! Entity with name '%s' not found.", words.GetString(1));
	}
}

void Cmd_game_finish(CVarsContainer& words) {
	static constexpr i32 FADE_TIME = 5000;
	if (HasWords(words, 1, "Usage game_finish flags text [map]")) {
		g_pEM->CompleteMission(words.GetInt(1), words.GetString(2), FADE_TIME, words.GetString(3));
	}
}

void Cmd_lua_script_run(CVarsContainer& words) {
	// Scripts stand still while the level is being edited.
	if (g_pEntityEditor || !HasWords(words, 1, "Usage: lua_script_run <filename>")) {
		return;
	}
	const std::string path = std::string(GetMapDirectory()) + "/lua/" + words.GetString(1);
	if (g_pLuaScript) {
		g_pLuaScript->RunFile(path.c_str());
	}
}

void Cmd_lua_script_temp(CVarsContainer& words) {
	if (words.count > 2) {
		CLuaScript::AcceptDialog(words.GetString(1), words.GetInt(2));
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

void Cmd_weapon_hit_chance(CVarsContainer& words) {
	static constexpr char USAGE[] = "weapon_hit_chance <party_name> <weapon_name> [<value>]";
	if (!HasWords(words, 2, USAGE)) {
		return;
	}
	const char *party = words.GetString(1), *name = words.GetString(2);
	const i32 weapon = FindWeaponId(name);
	if (weapon == EWI_TOTAL) {
		gm->Printf("%s", USAGE);
		return;
	}
	f32& chance = g_pWeaponMgr->m_HitChances[GetPartyByName(party)][weapon];
	if (words.count > 3) {
		chance = words.GetFloat(3);
	} else {
		gm->Printf("Party: %s, Weapon: %s, Chance: %3.2f", party, name, f64(chance));
	}
}

void Cmd_show_precached_weapons(CVarsContainer& words) {
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		if (g_pWeaponMgr->IsWeaponPrecached(weapon)) {
			gm->Printf("%s", GetWeaponNameById(weapon));
		}
	}
}
