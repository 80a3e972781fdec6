// Work memory of node indexing and node editing, in a memory tag that lives as long as the work.
#pragma once

#include <new>
#include <vector>

#include "engine/types.h"
#include "game/core/tagged_memory.h"

// The size is in bytes; -1 takes that of ai_memnodeindexator.
void AllocIndexatorTag(i32 size);
// Reports how much of it was used.
void FreeIndexatorTag();

// Takes other memory when the tag is full or could not be made.
template <class T>
struct IndexatorAllocator {
	using value_type = T;

	IndexatorAllocator() = default;
	template <class U>
	IndexatorAllocator(const IndexatorAllocator<U>&) {}

	T* allocate(size_t count) {
		void* block = TaggedNew(count * sizeof(T), TAG_NAVIGATION);
		if (!block) {
			block = TaggedNew(count * sizeof(T), TAG_PERMANENT);
		}
		if (!block) {
			throw std::bad_alloc();
		}
		return static_cast<T*>(block);
	}
	void deallocate(T* block, size_t) { TaggedDelete(block); }
	bool operator==(const IndexatorAllocator&) const { return true; }
};

template <class T>
using TWorkArray = std::vector<T, IndexatorAllocator<T>>;
