// A list of entities for the results of spatial queries, kept on the caller's stack.
#pragma once

#include "engine/types.h"

class CEntity;

// A query may count more matches than the list holds, so loop over the list's own count.
struct TEntityList {
	static constexpr i32 CAPACITY = 256;
	CEntity* entities[CAPACITY];
	i32 count = 0;

	CEntity** begin() { return entities; }
	CEntity** end() { return entities + count; }
};
