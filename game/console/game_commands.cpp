#include "game/console/game_commands.h"

void Cmd_RegisterGameCommands() {}
