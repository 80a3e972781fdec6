#include "game/core/level_state.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/text/path_text.h"

static char mapDirectory[260];
static char mapName[260];
static char mapFileName[260];
static i32 difficulty = 4;

bool g_bBuildingLevel = false;
f32 g_fLevelStartTime = 0;
bool g_bLevelStarted = false;
bool g_bAutosaveRequested = false;

const char* GetMapDirectory() {
	return mapDirectory;
}

const char* GetMapName() {
	return mapName;
}

const char* GetMapFileName() {
	return mapFileName;
}

i32 GetDifficultyLevel() {
	return difficulty;
}

const char* GetDifficultyName() {
	static constexpr i32 FIRST = -1;
	static constexpr const char* NAMES[] = {"veryeasy", "easy", "medium", "hard", "veryhard", "popa"};
	const i32 index = difficulty - FIRST;
	return index >= 0 && index < i32(std::size(NAMES)) ? NAMES[index] : "_unknown_difficulty_level_";
}

bool IsGermanVersionDefined() {
	return false;
}

void SetLevelNames(const char* level, const char* folder, const char* mapFile) {
	CopyText(mapDirectory, folder);
	SetMapName(mapFile);
	CopyText(mapFileName, level);
}

void SetMapName(const char* mapFile) {
	CopyText(mapName, StripExtension(mapFile));
}

void SetDifficultyLevel(i32 level) {
	if (level >= -1 && level <= 4) {
		difficulty = level;
	} else {
		gm->Warning(0x10, "Bad difficulty level value");
	}
}

void ArchiveLevelState(CMedia& media) {
	media.ArchiveString(mapDirectory, sizeof mapDirectory);
	media.ArchiveString(mapName, sizeof mapName);
	media.ArchiveString(mapFileName, sizeof mapFileName);
	u32 stored = u32(difficulty);
	media.Archive(stored);
	SetDifficultyLevel(i32(stored));
}
