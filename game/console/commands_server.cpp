// Administration of the server.
#include "game/console/command_tools.h"
#include "game/entities/manager/entity_manager.h"

void Cmd_show_players_id(CVarsContainer& words) {
	g_pEM->ListClients();
}

COMMAND_NOT_AVAILABLE(kick)
COMMAND_NOT_AVAILABLE(kick_id)
COMMAND_NOT_AVAILABLE(set_server_cfg_var)
