// What the host knows about the running level apart from its geometry. Unused texts are empty.
#pragma once

#include "engine/types.h"

struct LevelInfo {
	char mapDirectory[260];
	char rulesText[260];
	char itemsTable[260];
	char reserved780[16];
	char extraScript[260];
	char reserved1056[1324];
	char scenario[260];
};

static_assert(sizeof(LevelInfo) == 2640 && offsetof(LevelInfo, extraScript) == 796 && offsetof(LevelInfo, scenario) == 2380);
