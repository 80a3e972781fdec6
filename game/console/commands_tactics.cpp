// Safe places and other tactical points of the navigation graph.
#include "game/ai/navigation/search/tactic_angle.h"
#include "game/console/command_tools.h"

COMMAND_NOT_AVAILABLE(setupsafer)
COMMAND_NOT_AVAILABLE(packtactics)
COMMAND_NOT_AVAILABLE(settacticradius)
COMMAND_NOT_AVAILABLE(setreloadnode)
COMMAND_NOT_AVAILABLE(setupcamper)
COMMAND_NOT_AVAILABLE(selsafersbyflags)
COMMAND_NOT_AVAILABLE(editsafergroup)

void Cmd_setsafeanglelimit(CVarsContainer& words) {
	if (HasWords(words, 2, "Usage: setsafeanglelimit <angle for common safer> <angle for anim safer>")) {
		SetSafeAngleLimit(words.GetFloat(1), words.GetFloat(2));
	}
}
