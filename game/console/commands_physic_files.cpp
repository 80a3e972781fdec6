// Physics files that the level has read.
#include "game/console/command_tools.h"
#include "game/physics/files/physic_loader_cache.h"

void Cmd_physic_loadercache_printall(CVarsContainer& words) {
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->PrintAll();
	}
}

void Cmd_physic_resaveall_composites(CVarsContainer& words) {
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->ResaveComposites();
	}
}

void Cmd_physic_resaveall_systems(CVarsContainer& words) {
	if (g_pPhysicLoaderCache) {
		g_pPhysicLoaderCache->ResaveSystems();
	}
}
