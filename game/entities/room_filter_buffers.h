// The rooms that a client saw in its last state queries.
#pragma once

#include "engine/types.h"

struct TRoomFilterBuffers {
	i32 lists[3][MAX_ROOMS] = {};   // two taken in turns, and one for the frame pass's own query
	i32 currentList = 0;            // the list that the last call filled
	i32 count = 0;
	u8 toggle = 1;                  // which of the first two the next call fills
};
