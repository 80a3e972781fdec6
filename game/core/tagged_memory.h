// Objects in the host's memory, which the host counts by tag (see engine/memory_manager.h).
#pragma once

#include <new>
#include <type_traits>
#include <utility>

#include "engine/memory_manager.h"

void* TaggedNew(size_t size, i32 tag); // null when the tag's memory is used up
void TaggedDelete(void* block);
// Replaces a text in such memory by a copy; null removes it. A new text that isn't longer reuses the old block. Without
// memory the owner has no text afterwards.
void AssignOwnedText(char*& owned, const char* text, i32 tag);
void* LibAlloc(size_t size); // for the libraries that the module uses

// Makes an object; null without memory.
template <class T, class... Arguments>
T* MakeObject(i32 tag, Arguments&&... arguments) {
	void* block = TaggedNew(sizeof(T), tag);
	return block ? new (block) T(std::forward<Arguments>(arguments)...) : nullptr;
}

// Deletes an object made by MakeObject, also through a base class with a virtual destructor. Clears the pointer before the
// destructor runs. Null is allowed.
template <class T>
void DeleteObject(T*& object) {
	if (!object) {
		return;
	}
	T* dying = std::exchange(object, nullptr);
	void* block = dying;
	if constexpr (std::is_polymorphic_v<T>) {
		block = dynamic_cast<void*>(dying);
	}
	dying->~T();
	TaggedDelete(block);
}

// An array of new objects, to be deleted with TaggedDelete. Null without memory, and for a count of 0.
template <class T>
T* MakeArray(i32 tag, i32 count) {
	static_assert(std::is_trivially_destructible_v<T>);
	void* block = count > 0 ? TaggedNew(sizeof(T) * size_t(count), tag) : nullptr;
	return block ? new (block) T[size_t(count)]() : nullptr;
}
