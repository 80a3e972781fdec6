#include "game/entry/module.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_cvars.h"
#include "game/core/level_memory.h"
#include "game/physics/library/error.h"
#include "game/physics/world/physic_cvars.h"

#define EXPORTED __attribute__((visibility("default")))

GameExport* g_pGameExport = nullptr;

const char* GetModuleConfiguration() {
	return "Common";
}

static bool IsPhysicsLibraryFitting() {
	const char* configuration = physics::dGetLibraryConfiguration();
	return configuration && std::strcmp(configuration, GetModuleConfiguration()) == 0;
}

extern "C" EXPORTED void GetQuarnGameAPI(GameImport* import, GameExport* exports) {
	gm = import;
	g_pGameExport = exports;
	*exports = {};
	// An empty table tells the host that the module refuses to run.
	if (!IsPhysicsLibraryFitting()) {
		return;
	}
	exports->InitGame = InitGame;
	exports->ShutdownGame = ShutdownGame;
	exports->SpawnEntities = SpawnEntities;
	exports->LevelEnd = LevelEnd;
	exports->CreatePhysic = CreatePhysic;
	exports->GameFrame = GameFrame;
	exports->PauseGame = PauseGame;
	exports->ResumeGame = ResumeGame;
	exports->SetPhysicThreadRunning = SetPhysicThreadRunning;
	exports->PhysicFrame = PhysicFrame;
	exports->FinishVideo = FinishVideo;
	exports->CustomRender = CustomRender;
	exports->ArchiveGame = ArchiveGame;

	g_LevelMemory.SetHost(import->pMemory);
	im = &g_LevelMemory;
	RegisterGameCvars();
	RegisterAICvars();
	PhysicRegisterCvars();
}

// Hosts compare this text, so it must stay the same in every build.
extern "C" EXPORTED const char* GetQuarnGameVersion(const char* moduleName) {
	static char version[260];
	FormatText(version, sizeof version, "game module '%s' version %d.%d.%d timestamp (%s %s) [Intel Compiler #%d]",
	           moduleName ? moduleName : "", 3, 0, 136, "Oct  8 2007", "14:45:56", 700);
	return version;
}
