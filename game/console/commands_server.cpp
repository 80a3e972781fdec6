// Administration of the server.
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/core/game_cvars.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

void Cmd_show_players_id(CVarsContainer& words) {
	g_pEM->ListClients();
}

// Client 0 is the player at the server's own machine, unless the server is dedicated.
static void KickClient(i32 client) {
	if (client == 0 && sv_localhost && !gm->pConsole->GetVariableInt("sv_dedicated")) {
		gm->Printf("You cannot kick host player");
	} else {
		gm->KickClient(client);
	}
}

void Cmd_kick(CVarsContainer& words) {
	if (!IsAdmin("You can't kick other players.")) {
		return;
	}
	if (gm->GetCommandClient() == -1) {
		gm->Printf("Invalid client");
		return;
	}
	if (!HasWords(words, 1, "kick <player name>")) {
		return;
	}
	const CEntity* player = g_pEM->FindEntityByName(words.GetString(1));
	if (player && (player->m_dwType & ET_PLAYER)) {
		KickClient(player->GetClientNum());
	} else {
		gm->Printf("Unknown player name");
	}
}

void Cmd_kick_id(CVarsContainer& words) {
	if (IsAdmin("You can't kick other players.") && HasNumber(words, "kick <player id>. See command: show_players_id")) {
		KickClient(words.GetInt(1));
	}
}

void Cmd_set_server_cfg_var(CVarsContainer& words) {
	if (!IsAdmin("You can't set server config vars.")) {
		return;
	}
	if (words.count > 2) {
		g_pEM->SetServerConfigVar(words.GetString(1), words.GetString(2));
	} else {
		gm->Printf("usage : %s <var_name> <var_value>", words.GetString(0));
	}
}
