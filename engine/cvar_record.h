// A console variable, which the host owns and the module reads directly at every use.
#pragma once

#include "engine/types.h"

// The three members always hold the same value; the setters take care of that. A record keeps its address as long as the
// process runs.
struct CVarRecord {
	i32 id;
	char text[256];
	f32 value;
	i32 integer;
	i32 flags;

	i32 SetInt(i32 newValue);
	f32 SetFloat(f32 newValue);
	void SetString(const char* newText);
	void Init(i32 newId, i32 newValue, i32 newFlags);
	void Init(i32 newId, f32 newValue, i32 newFlags);
	void Init(i32 newId, const char* newValue, i32 newFlags);
};

static_assert(sizeof(CVarRecord) == 272 && offsetof(CVarRecord, value) == 260 && offsetof(CVarRecord, flags) == 268);
