// One console variable, owned by the host and read directly by the module at every use.
#pragma once

#include "engine/types.h"

// The three values always describe one value; the setters keep them so. A record keeps its
// address for the life of the process.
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
