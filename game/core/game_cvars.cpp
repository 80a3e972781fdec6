#include "game/core/game_cvars.h"

#include "engine/game_import.h"

FOR_EACH_GAME_CVAR(DEFINE_CONSOLE_VAR)

#define DEFINE_HOST_VAR(name) ConsoleVar name;
FOR_EACH_HOST_CVAR(DEFINE_HOST_VAR)
#undef DEFINE_HOST_VAR

void RegisterGameCvars() {
	FOR_EACH_GAME_CVAR(REGISTER_CONSOLE_VAR)
}

static void Import(ConsoleVar& variable, const char* name) {
	variable.Bind(gm->pConsole->RegisterInt(name, 0, 0));
	if (!variable.Record()) {
		gm->Error(2, "Can't import '%s' variable in server module", name);
	}
}

void ImportHostCvars() {
#define IMPORT_HOST_VAR(name) Import(name, #name);
	FOR_EACH_HOST_CVAR(IMPORT_HOST_VAR)
#undef IMPORT_HOST_VAR
}
