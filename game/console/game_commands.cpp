#include "game/console/game_commands.h"

#include "engine/game_import.h"
#include "game/console/command_table.h"

void Cmd_RegisterGameCommands() {
#define ADD_COMMAND(name, flags) gm->pCmd->AddCommand(#name, Cmd_##name, flags);
	FOR_EACH_GAME_COMMAND(ADD_COMMAND)
#undef ADD_COMMAND
}
