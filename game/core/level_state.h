// The names and the difficulty of the present level. They stay until another level starts or loads.
#pragma once

#include "engine/types.h"

class CMedia;

const char* GetMapDirectory();
// The map file without its extension: the level's own files are named after it.
const char* GetMapName();
const char* GetMapFileName();
i32 GetDifficultyLevel();        // -1 to 4
const char* GetDifficultyName(); // the word in the names of its files
bool IsGermanVersionDefined();

void SetLevelNames(const char* level, const char* folder, const char* mapFile);
void SetMapName(const char* mapFile);
// Reports values outside -1 to 4 and ignores them.
void SetDifficultyLevel(i32 level);
void ArchiveLevelState(CMedia& media);

extern bool g_bBuildingLevel;     // triggers and squads then wait for its end to look at the new entities
extern f32 g_fLevelStartTime;     // game time when the level began
extern bool g_bLevelStarted;      // the game has been resumed since then, so time counts
extern bool g_bAutosaveRequested; // the save at the level's beginning has been requested or skipped
