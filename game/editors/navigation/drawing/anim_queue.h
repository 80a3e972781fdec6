// Names of animations that wait to be played one after the other.
#pragma once

#include "engine/types.h"

// Filled anew only when it is empty. The names must outlive it.
struct TAnimQueue {
	static constexpr i32 CAPACITY = 64;

	bool IsEmpty() const { return next == count; }
	void Clear() { next = count = 0; }
	// Drops what it has no room for.
	void Add(const char* name) {
		if (count < CAPACITY) {
			names[count++] = name;
		}
	}
	const char* Take() {
		const char* name = names[next++];
		if (IsEmpty()) {
			Clear();
		}
		return name;
	}

	const char* names[CAPACITY];
	i32 next = 0;
	i32 count = 0;
};
