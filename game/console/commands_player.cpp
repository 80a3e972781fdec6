// The player and his camera.
#include <string_view>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/console/command_tools.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"

// The server's own console gets the same answer as a client without a body: that it isn't in the game.
static CEntity* FindBody() {
	CEntity* entity = FindCommandEntity();
	if (!entity) {
		gm->Printf("You're not in game");
	}
	return entity;
}

// --- Life

void Cmd_damage(CVarsContainer& words) {
	static constexpr f32 USUAL = 1000;
	if (!HasWords(words, 1, "damage <entity> [amount] (default 1000)")) {
		return;
	}
	const i32 index = g_pEM->FindEntityIndexByName(words.GetString(1));
	CEntity* entity = g_pEM->GetEntityAt(index);
	if (index == NO_ENTITY) {
		gm->Printf("No such entity");
	} else if (!entity) {
		gm->Printf("Entity is already killed");
	} else if (FindBody()) {
		entity->Post(NewDamage(NO_ENTITY, NO_ENTITY, words.count > 2 ? words.GetFloat(2) : USUAL, MOD_NONE));
	}
}

void Cmd_suicide(CVarsContainer& words) {
	if (CEntity* player = FindBody()) {
		player->Post(NewDamage(NO_ENTITY, player->dwNumber, -1, MOD_SUICIDE));
	}
}

void Cmd_fly(CVarsContainer& words) {
	static constexpr i32 PLAYERS = 2;
	CEntity* player = GetCommandEntity();
	if (player && !(player->m_dwState & ESB_DYING)) {
		player->m_dwState ^= ESB_SPECTATOR;
		gm->PrintNotice(PLAYERS, player->m_dwState & ESB_SPECTATOR ? "*%s* fly on" : "*%s* fly off", player->GetPrintName());
	}
}

// --- Where he stands

static void PrintDistance(const CEntity& player, const CEntity* other) {
	const QVec3& at = player.origin;
	if (other) {
		gm->Printf("Room: %d Origin: %f %f %f; distance to [%d] %s = %f", player.room, f64(at.x), f64(at.y), f64(at.z), other->dwNumber,
		           other->GetPrintName(), f64(Distance(at, other->origin)));
	} else {
		gm->Printf("Room: %d Origin: %f %f %f; distance <noentity>", player.room, f64(at.x), f64(at.y), f64(at.z));
	}
}

// The first three print a command that would place something here.
static void AnswerAboutPlace(const CEntity& player, const CVarsContainer& words) {
	const std::string_view option = words.GetString(1);
	const char* name = words.GetString(2);
	const f64 x = f64(player.origin.x), y = f64(player.origin.y), z = f64(player.origin.z);
	if (option == "-monsteradd") {
		gm->Printf("spawn_monster (%s) (%5.5f %5.5f %5.5f) %d (%s) (%s)", name, x, y, z, player.room, words.GetString(3),
		           words.GetString(4));
	} else if (option == "-itemadd") {
		gm->Printf("spawn_item %s (%5.5f %5.5f %5.5f) %d", name, x, y, z, player.room);
	} else if (option == "-markadd") {
		gm->Printf("spawn_marker (%5.5f %5.5f %5.5f) %d (%s)", x, y, z, player.room, name);
	} else if (option == "-disttoentbyname") {
		PrintDistance(player, g_pEM->FindEntityByName(name));
	} else if (option == "-disttoent") {
		PrintDistance(player, g_pEM->GetEntityAt(words.GetInt(2)));
	}
}

void Cmd_playerpos(CVarsContainer& words) {
	CEntity* player = FindBody();
	if (!player) {
		return;
	}
	if (words.count > 2) {
		AnswerAboutPlace(*player, words);
		return;
	}
	const QVec3& at = player->origin;
	gm->Printf("Room: %d (%s) Origin: %f %f %f", player->room, player->GetRoomName(), f64(at.x), f64(at.y), f64(at.z));
	if (words.count == 2) {
		PrintLines({"Using:", "  playerpos -itemadd <mif_name>", "  playerpos -monsteradd <mif_name> [ai_script_name] [name]",
		            "  playerpos -markadd <name>", "  playerpos -disttoentbyname <name>", "  playerpos -disttoent <entity id>"});
	}
}

// --- Whose eyes he has

void Cmd_incarnate(CVarsContainer& words) {
	if (!MayReachOthers() || !HasWords(words, 2, "incarnate <player> <entity>")) {
		return;
	}
	const i32 player = g_pEM->FindEntityIndexByName(words.GetString(1));
	const i32 body = g_pEM->FindEntityIndexByName(words.GetString(2));
	if (player == NO_ENTITY || body == NO_ENTITY) {
		gm->Printf("Incorrect name");
		return;
	}
	CEntity* entity = g_pEM->GetEntityAt(player);
	if (entity) {
		entity->Post(MakeEvent(ET_Incarnate, body));
	}
}

void Cmd_untie(CVarsContainer& words) {
	if (!MayReachOthers() || !HasWords(words, 1, "untie <player>")) {
		return;
	}
	if (CEntity* player = g_pEM->FindEntityByName(words.GetString(1))) {
		player->Post(NewEvent(ET_Untie));
	} else {
		gm->Printf("Incorrect name");
	}
}

void Cmd_setcamera(CVarsContainer& words) {
	if (words.count < 2) {
		gm->Printf("%s { none | 3p | follow }", words.GetString(0));
		return;
	}
	CEntity* entity = FindCommandEntity();
	if (!entity || entity->m_dwType != ET_PLAYER) {
		gm->Printf("You're not in game");
		return;
	}
	CPlayer& player = static_cast<CPlayer&>(*entity);
	const std::string_view mode = words.GetString(1);
	if (mode == "none") {
		player.m_nCameraMode = PCM_OWN;
		gm->Printf("Camera off");
	} else if (mode == "follow") {
		const CEntity* target = g_pEM->FindEntityByName(words.GetString(2));
		if (words.count < 3) {
			gm->Printf("%s follow <entity_name>", words.GetString(0));
		} else if (!target) {
			gm->Printf("No entity '%s' exist", words.GetString(2));
		} else {
			player.m_nCameraMode = PCM_FOLLOW;
			player.m_nCameraTarget = target->GetRef();
			gm->Printf("Following '%s'", words.GetString(2));
		}
	} else if (mode == "3p") {
		player.m_nCameraMode = PCM_ORBIT;
		player.m_SpectatorCamera.m_bFlag = false;
		gm->Printf("Third person mode on");
	} else {
		gm->Printf("Unknown subcommand '%s', command ignored", words.GetString(1));
	}
}

void Cmd_camera_toggle(CVarsContainer& words) {
	gm->Printf("camera_toggle is not implemented");
}

// --- The entity that developers' commands refer to

void Cmd_setdbgent(CVarsContainer& words) {
	if (!HasWords(words, 1, "Not enough arguments")) {
		return;
	}
	if (g_pEM && g_pEM->FindEntityByNameCmd(words.GetString(1))) {
		gm->Printf("Entity has been successfully set");
	} else {
		gm->Printf("Can't set %s", words.GetString(1));
	}
}
