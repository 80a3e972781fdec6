// Safe places and other tactical points of the navigation graph.
#include "game/console/command_tools.h"

COMMAND_NOT_AVAILABLE(setupsafer)
COMMAND_NOT_AVAILABLE(packtactics)
COMMAND_NOT_AVAILABLE(settacticradius)
COMMAND_NOT_AVAILABLE(setreloadnode)
COMMAND_NOT_AVAILABLE(setupcamper)
COMMAND_NOT_AVAILABLE(selsafersbyflags)
COMMAND_NOT_AVAILABLE(editsafergroup)
COMMAND_NOT_AVAILABLE(setsafeanglelimit)
