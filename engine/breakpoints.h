// The script debugger's breakpoints, as the host's tools read them.
#pragma once

#include "engine/types.h"

struct BreakpointNode {
	i32 line;
	TShortString file;
	i32 free;
	i32 next;
	i32 previous;
};

struct BreakpointList {
	i32 head;
	i32 tail;
	i32 freeHead;
	i32 capacity;
	i32 count;
	BreakpointNode* nodes;
};

static_assert(sizeof(BreakpointNode) == 148 && sizeof(BreakpointList) == 32);
