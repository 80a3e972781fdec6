// A place of the level where players appear.
#pragma once

#include "engine/types.h"

enum SpawnPositionFlags : u32 {
	SPF_NO_SINGLE_PLAYER = 0x1,
	SPF_NO_TEAM0 = 0x10,
	SPF_NO_TEAM1 = 0x20,
};

struct TSpawnPosition {
	QVec3 origin;
	QEuler angles;
	i32 room = -1;
	u32 flags = 0;
};
