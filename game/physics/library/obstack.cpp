#include "game/physics/library/obstack.h"

#include "game/physics/library/error.h"
#include "game/physics/library/memory.h"

namespace physics {

namespace {

constexpr size_t ARENA_SIZE = 16384;
constexpr i32 LARGEST_OBJECT = 16361;
constexpr size_t ALIGNMENT = 16;

constexpr size_t aligned(size_t offset) {
	return (offset + ALIGNMENT - 1) & ~(ALIGNMENT - 1);
}

// Arenas start on a 32-byte boundary, so an aligned offset is an aligned address.
constexpr size_t FIRST_OFFSET = aligned(sizeof(dObStack::Arena));
static_assert(FIRST_OFFSET + LARGEST_OBJECT <= ARENA_SIZE);

dObStack::Arena* new_arena() {
	auto* arena = static_cast<dObStack::Arena*>(dWorldAlloc(ARENA_SIZE));
	*arena = {nullptr, FIRST_OFFSET};
	return arena;
}

} // namespace

dObStack::~dObStack() {
	for (Arena* arena = first; arena;) {
		Arena* following = arena->next;
		dWorldFree(arena, ARENA_SIZE);
		arena = following;
	}
}

void* dObStack::alloc(i32 bytes) {
	if (bytes > LARGEST_OBJECT)
		dDebug(0, "num_bytes too large %d > %d", bytes, LARGEST_OBJECT);
	if (!last) {
		first = last = new_arena();
	} else if (last->used + static_cast<size_t>(bytes) > ARENA_SIZE) {
		if (!last->next)
			last->next = new_arena();
		last = last->next;
		last->used = FIRST_OFFSET;
	}
	void* object = reinterpret_cast<u8*>(last) + last->used;
	last->used = aligned(last->used + static_cast<size_t>(bytes));
	return object;
}

bool dObStack::fits(i32 bytes) const {
	return last && (last->next || last->used + static_cast<size_t>(bytes) <= ARENA_SIZE);
}

void dObStack::freeAll() {
	last = first;
	if (first)
		first->used = FIRST_OFFSET;
}

void* dObStack::rewind() {
	current = first;
	current_offset = FIRST_OFFSET;
	return current ? reinterpret_cast<u8*>(current) + current_offset : nullptr;
}

void* dObStack::next(i32 bytes) {
	if (!current)
		return nullptr;
	current_offset = aligned(current_offset + static_cast<size_t>(bytes));
	if (current_offset >= current->used) {
		// Arenas after the last one only contain freed memory.
		current = current == last ? nullptr : current->next;
		current_offset = FIRST_OFFSET;
		if (!current)
			return nullptr;
	}
	return reinterpret_cast<u8*>(current) + current_offset;
}

} // namespace physics
