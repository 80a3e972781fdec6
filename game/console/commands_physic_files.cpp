// Physics files that the level has read.
#include "game/console/command_tools.h"
#include "game/physics/files/physic_loader_cache.h"

PLAIN_COMMAND(physic_loadercache_printall, g_pPhysicLoaderCache, PrintAll())
PLAIN_COMMAND(physic_resaveall_composites, g_pPhysicLoaderCache, ResaveComposites())
PLAIN_COMMAND(physic_resaveall_systems, g_pPhysicLoaderCache, ResaveSystems())
