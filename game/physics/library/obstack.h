// A stack of objects of different sizes that are freed all at once, for the joints of a group.
#pragma once

#include "game/physics/library/object.h"

namespace physics {

struct dObStack : dxSerializable {
	struct Arena {
		Arena* next;
		size_t used;
	};

	Arena* first = nullptr;
	Arena* last = nullptr;
	// The position of the iteration.
	Arena* current = nullptr;
	size_t current_offset = 0;

	explicit dObStack(bool registered) : dxSerializable(registered) {}
	explicit dObStack(dForLoading) : dxSerializable(true) {}
	~dObStack() override;

	// The limit is 16361 bytes; more ends the process.
	void* alloc(i32 bytes);
	// Whether that much fits into the arenas that there are.
	bool fits(i32 bytes) const;
	// The arenas are kept for the next objects.
	void freeAll();
	// The first object, or null; then the one behind the current, whose size is given.
	void* rewind();
	void* next(i32 bytes);

	const char* GetName() const override { return "dObStack"; }
};

} // namespace physics
