#include "game/physics/world/physic_cvars.h"

#include "engine/game_import.h"
#include "engine/globals.h"

FOR_EACH_PHYSIC_CVAR(DEFINE_CONSOLE_VAR)

void PhysicRegisterCvars() {
	FOR_EACH_PHYSIC_CVAR(REGISTER_CONSOLE_VAR)
}
