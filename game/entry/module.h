// What the host calls. Its table of these functions is filled by GetQuarnGameAPI (module.cpp).
#pragma once

#include "engine/game_export.h"

// The host's table; the managers that live as long as the game are written into it by InitGame.
extern GameExport* g_pGameExport;

// lifecycle.cpp
void InitGame();
void ShutdownGame();

// level.cpp. Without level and folder, SpawnEntities only loads what every level needs of the map.
void SpawnEntities(const char* level, const char* folder, const char* mapFile);
void LevelEnd();
// Before a start, a load or the shutdown: the host may have left a level running.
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

// The configuration for which the module was built; the physics library must have the same.
const char* GetModuleConfiguration();
