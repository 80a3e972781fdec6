#include "engine/game_import.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/module.h"

void SpawnEntities(const char* level, const char* folder, const char* mapFile) {
	if (!level && !folder) {
		SetMapName(mapFile);
		return;
	}
	SetLevelNames(level, folder, mapFile);
	SetDifficultyLevel(game_difficulty_level.Int());
}

void LevelEnd() {}

void EndRunningLevel() {}

void CreatePhysic() {}

IPhysicSurfaces* GetPhysicWorld() {
	return nullptr;
}
