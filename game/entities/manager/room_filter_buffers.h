// The rooms that a client saw in the last two state queries.
#pragma once

#include "engine/types.h"

struct TRoomFilterBuffers {
	i32 lists[2][MAX_ROOMS] = {}; // used in turn
	i32 currentList = 0;          // the list that the last call filled
	i32 count = 0;
	u8 toggle = 1; // 0 when the next call fills the second list
};
