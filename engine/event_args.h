// Typed values that travel with events, script variables and console lines.
#pragma once

#include "engine/types.h"

// One typed value. A text lives in the host's string pool and is named by its handle.
struct CEventVar {
	u16 type;
	u16 stale;
	char* text;
	f32 vector[3];
	i32 integer;
	f32 number;
	u32 stringHandle;
};

// Up to 16 values with their count: the arguments of an event, or the words of a line.
struct CVarsContainer {
	CEventVar values[16];
	i32 count;
};

static_assert(sizeof(CEventVar) == 40 && offsetof(CEventVar, integer) == 28 && offsetof(CEventVar, stringHandle) == 36);
static_assert(sizeof(CVarsContainer) == 648 && offsetof(CVarsContainer, count) == 640);
