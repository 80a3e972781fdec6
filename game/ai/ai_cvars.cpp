#include "game/ai/ai_cvars.h"

#include "engine/game_import.h"
#include "engine/globals.h"

FOR_EACH_AI_CVAR(DEFINE_CONSOLE_VAR)

void RegisterAICvars() {
	FOR_EACH_AI_CVAR(REGISTER_CONSOLE_VAR)
}
