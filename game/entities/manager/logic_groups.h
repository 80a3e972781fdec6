// Groups of entities that level designers number. Scripts ask whether any member of a group is still alive.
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

// No member record is free until entities are flushed for the first time.
struct TLogicGroups {
	TLogicGroup groups[32];
	i32 groupCount = 0;
	TLogicGroupMember members[MAX_ENTITIES];
	i32 freeHead = -1;
};
