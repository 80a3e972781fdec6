// Debugging of the AI.
#include "game/console/command_tools.h"

// Kept for the scripts that name it.
void Cmd_svbreak(CVarsContainer& words) {}

COMMAND_NOT_AVAILABLE(testmoveheuristics)
COMMAND_NOT_AVAILABLE(entitytomy)
COMMAND_NOT_AVAILABLE(addactorgroup)
COMMAND_NOT_AVAILABLE(addtaiparam)
COMMAND_NOT_AVAILABLE(deltaiparam)
COMMAND_NOT_AVAILABLE(selectmaster)
COMMAND_NOT_AVAILABLE(selectactor)
COMMAND_NOT_AVAILABLE(startdebug)
COMMAND_NOT_AVAILABLE(pause)
COMMAND_NOT_AVAILABLE(framepause)
COMMAND_NOT_AVAILABLE(setnavigatornode)
