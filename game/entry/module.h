// The functions that the host calls. GetQuarnGameAPI (module.cpp) fills the host's table with them.
#pragma once

#include "engine/game_export.h"

// The host's table. InitGame adds the managers that live as long as the game.
extern GameExport* g_pGameExport;

// lifecycle.cpp
void InitGame();
void ShutdownGame();

// level.cpp. Without a level and a folder, SpawnEntities only loads the parts of the map that every level needs.
void SpawnEntities(const char* level, const char* folder, const char* mapFile);
void LevelEnd();
// Called before a start, a load or the shutdown, because the host may have left a level running.
void EndRunningLevel();
void CreatePhysic();
IPhysicSurfaces* GetPhysicWorld();

// frame.cpp
void GameFrame();
void PhysicFrame();
void CustomRender();
void PauseGame();
void ResumeGame();
void FinishVideo();
void SetPhysicThreadRunning(bool running);

// archive.cpp: saves or loads the whole game.
void ArchiveGame(CMedia* media);

// The configuration that the module was built for. The physics library must have the same one.
const char* GetModuleConfiguration();
