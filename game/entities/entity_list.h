// A list of entities that a caller keeps on its stack for spatial queries.
#pragma once

#include "engine/types.h"

class CEntity;

// Queries may count more matches than the list holds: loop over the list's own count.
struct TEntityList {
	static constexpr i32 CAPACITY = 256;
	CEntity* entities[CAPACITY];
	i32 count = 0;
};
