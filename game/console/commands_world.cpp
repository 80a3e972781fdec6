// Analysis of the level for its navigation graph, and doors.
#include "game/console/command_tools.h"

COMMAND_NOT_AVAILABLE(doormanipulate)
COMMAND_NOT_AVAILABLE(initpaths)
COMMAND_NOT_AVAILABLE(deletebadnodes)
COMMAND_NOT_AVAILABLE(lowernodes)
COMMAND_NOT_AVAILABLE(setroomradius)
COMMAND_NOT_AVAILABLE(analizeworld)
COMMAND_NOT_AVAILABLE(addcorrectingnodes)
COMMAND_NOT_AVAILABLE(calcroomradius)
