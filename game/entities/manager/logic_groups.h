// Groups of entities that level designers number, so that scripts can ask whether one still lives.
#pragma once

#include "engine/types.h"

struct TLogicGroup {
	i32 magic = -1; // the designer's number
	i32 firstMember = -1;
};

struct TLogicGroupMember {
	i32 entity = NO_ENTITY;
	i32 next = -1;
};

// Until the first flush of entities no member record is free.
struct TLogicGroups {
	TLogicGroup groups[32];
	i32 groupCount = 0;
	TLogicGroupMember members[MAX_ENTITIES];
	i32 freeHead = -1;
};
