// Rules and objectives of the game.
#include "game/console/command_tools.h"

// Kept for the configurations that name them.
void Cmd_join(CVarsContainer& words) {}
void Cmd_setteamname(CVarsContainer& words) {}
void Cmd_restart(CVarsContainer& words) {}

COMMAND_NOT_AVAILABLE(timelimit)
COMMAND_NOT_AVAILABLE(fraglimit)
COMMAND_NOT_AVAILABLE(objective_add)
COMMAND_NOT_AVAILABLE(objective_accomplish)
COMMAND_NOT_AVAILABLE(good_night)
COMMAND_NOT_AVAILABLE(setcamera)
