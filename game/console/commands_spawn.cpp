// Making entities.
#include "game/console/command_tools.h"

COMMAND_NOT_AVAILABLE(spawn)
COMMAND_NOT_AVAILABLE(spawn_monster)
COMMAND_NOT_AVAILABLE(spawn_marker)
COMMAND_NOT_AVAILABLE(spawn_item)
COMMAND_NOT_AVAILABLE(spawn_physic)
