// The player and his camera.
#include "game/console/command_tools.h"

COMMAND_NOT_AVAILABLE(camera_toggle)
COMMAND_NOT_AVAILABLE(damage)
COMMAND_NOT_AVAILABLE(suicide)
COMMAND_NOT_AVAILABLE(playerpos)
COMMAND_NOT_AVAILABLE(setdbgent)
COMMAND_NOT_AVAILABLE(incarnate)
COMMAND_NOT_AVAILABLE(untie)
COMMAND_NOT_AVAILABLE(fly)
