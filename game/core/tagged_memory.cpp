#include "game/core/tagged_memory.h"

#include <cstring>

#include "engine/globals.h"

void* TaggedNew(size_t size, i32 tag) {
	return im->Alloc(size, tag);
}

void TaggedDelete(void* block) {
	im->Free(block);
}

void AssignOwnedText(char*& owned, const char* text, i32 tag) {
	if (!text) {
		TaggedDelete(std::exchange(owned, nullptr));
		return;
	}
	const size_t length = strlen(text);
	if (!owned || strlen(owned) < length) {
		TaggedDelete(owned);
		owned = static_cast<char*>(TaggedNew(length + 1, tag));
	}
	if (owned) {
		memmove(owned, text, length + 1);
	}
}

void* LibAlloc(size_t size) {
	return im->Alloc(size, TAG_LIBRARIES);
}
