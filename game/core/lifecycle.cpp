#include "engine/game_import.h"
#include "game/core/event_names.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/module.h"
#include "game/core/tagged_memory.h"
#include "game/physics/engine/error.h"

static constexpr size_t LEVEL_MEMORY = 64 << 20;
static constexpr i32 NORMAL_TAG = 1;
static constexpr i32 PHYSICS_BUILD = 80;

// The managers that live as long as the game. One that can't be made stays null, and everybody copes.
void InitGame() {
	im->Checkpoint("BEGIN InitGame");
	im->AllocateTag(TAG_LEVEL, LEVEL_MEMORY, NORMAL_TAG, "server level tag");
	if (physics::dGetLibraryBuildId() != PHYSICS_BUILD) {
		gm->Error(2, "Error physic library compiler inconsistent to sv compiler");
	}
	im->Checkpoint("after im->AllocateTag");
	ImportHostCvars();

	g_pSysTimer = MakeObject<CSysTimer>(TAG_PERMANENT, gm->pClock);
	im->Checkpoint("after NEW CSysTimer");
	g_pEventNames = MakeObject<EventNameRegistry>(TAG_PERMANENT);
	g_pGameExport->pEventNames = g_pEventNames;
	if (g_pEventNames) {
		RegisterEventKeywords(g_pEventNames);
	}
	im->Checkpoint("after register events");

	im->Checkpoint("END InitGame");
	gm->DPrintf("Game initialized");
}

void ShutdownGame() {
	DeleteObject(g_pEventNames);
	DeleteObject(g_pSysTimer);
	gm->DPrintf("Game deinitialized");
}
