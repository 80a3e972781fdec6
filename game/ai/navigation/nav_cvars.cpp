#include "game/ai/navigation/nav_cvars.h"

#include "engine/game_import.h"
#include "engine/globals.h"

FOR_EACH_NAV_CVAR(DEFINE_CONSOLE_VAR)

void RegisterNavCvars() {
	FOR_EACH_NAV_CVAR(REGISTER_CONSOLE_VAR)
}
