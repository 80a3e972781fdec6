// Memory by numbered tags, so that whole groups of objects can be measured and freed together.
#pragma once

#include "engine/types.h"

enum MemoryTag : i32 {
	TAG_PERMANENT = 0,
	TAG_LOADING = 1,
	TAG_LEVEL = 2,
	TAG_NAVIGATION = 5,
	TAG_NAVIGATION_TEMP = 6,
	TAG_BEHAVIOUR_TEMP = 7,
	TAG_AI = 8,
	TAG_TEXTS = 12,
	TAG_LIBRARIES = 13,
};

class IMemoryManager {
public:
	// Aligned to 32 bytes. Null when the tag is full or doesn't exist. Never throws.
	virtual void* Alloc(size_t size, i32 tag) = 0;
	virtual void Free(void* block) = 0; // any tag, null allowed
	virtual void AllocateTag(i32 tag, size_t size, i32 kind, const char* name) = 0;
	virtual void FreeTag(i32 tag) = 0;  // frees all and removes the tag
	virtual void ClearTag(i32 tag) = 0; // frees all, keeps the tag
	virtual size_t AllocatedInTag(i32 tag) = 0;
	virtual f32 TagUsagePercent(i32 tag) = 0;
	// Writes a step of the start-up to the memory log.
	virtual void Checkpoint(const char* fmt, ...) __attribute__((format(printf, 2, 3))) = 0;
};
