#include "game/core/tagged_memory.h"

#include "engine/globals.h"

void* TaggedNew(size_t size, i32 tag) {
	return im->Alloc(size, tag);
}

void TaggedDelete(void* block) {
	im->Free(block);
}

void* LibAlloc(size_t size) {
	return im->Alloc(size, TAG_LIBRARIES);
}
