#include "game/physics/library/memory.h"

#include <cstdlib>
#include <cstring>
#include <new>

#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/object.h"

namespace physics {

namespace {

constexpr size_t ALIGNMENT = 32;
// Seconds of world time before the block of a destroyed object is used again.
constexpr double REST_TIME = 2.0;
// Blocks up to this size have a list for each size; larger ones share the last list.
constexpr size_t LARGEST_LISTED = 16384;
constexpr size_t LIST_COUNT = LARGEST_LISTED / ALIGNMENT + 2;

// Written into a block that was given back. It ends before the first field of a body or joint, their world, which
// so reads as null.
struct FreeBlock {
	FreeBlock* next;
	double since;
	u32 size;
};
static_assert(sizeof(FreeBlock) <= sizeof(dxSerializable));

struct FreeList {
	FreeBlock* first;
	FreeBlock* last;
};

size_t aligned(size_t bytes) {
	return (bytes + ALIGNMENT - 1) & ~(ALIGNMENT - 1);
}

struct dxMemoryManager {
	u8* raw = nullptr;
	u8* cursor = nullptr;
	u32 capacity;
	u32 peak = 0;
	u32 last_request = 0;
	u32 kind;

	dxMemoryManager(u32 bytes, u32 arenaKind) : capacity(bytes), kind(arenaKind) {
		raw = static_cast<u8*>(std::aligned_alloc(ALIGNMENT, aligned(bytes)));
		cursor = raw;
		if (!raw)
			dDebug(0, "Not enough memory %u, %d", bytes, 0);
	}
	~dxMemoryManager() { std::free(raw); }

	size_t Used() const { return static_cast<size_t>(cursor - raw); }

	void* Alloc(size_t bytes) {
		last_request = static_cast<u32>(bytes);
		size_t used = Used() + aligned(bytes);
		if (bytes > capacity || used > capacity)
			dDebug(0, "Not enough memory %zu, %u", bytes, capacity);
		void* block = cursor;
		cursor = raw + used;
		if (peak < used)
			peak = static_cast<u32>(used);
		return block;
	}
};

// The blocks of destroyed objects, oldest first in each list.
struct FreeBlocks {
	FreeList lists[LIST_COUNT] = {};
	double clock = 0;

	FreeList& ListFor(size_t size) { return lists[size <= LARGEST_LISTED ? size / ALIGNMENT : LIST_COUNT - 1]; }

	void Give(void* place, size_t size) {
		auto* block = static_cast<FreeBlock*>(place);
		*block = {nullptr, clock, static_cast<u32>(size)};
		FreeList& list = ListFor(size);
		if (list.last)
			list.last->next = block;
		else
			list.first = block;
		list.last = block;
	}

	void* Take(size_t size) {
		FreeList& list = ListFor(size);
		FreeBlock* before = nullptr;
		for (FreeBlock* block = list.first; block && clock - block->since >= REST_TIME; block = block->next) {
			if (block->size == size) {
				(before ? before->next : list.first) = block->next;
				if (list.last == block)
					list.last = before;
				return block;
			}
			before = block;
		}
		return nullptr;
	}
};

dxMemoryManager* g_world_memory = nullptr;
dxMemoryManager* g_temp_memory = nullptr;
FreeBlocks* g_free_blocks = nullptr;

template <class T, class... Arguments>
T* make_record(Arguments... arguments) {
	void* block = LibAlloc(sizeof(T));
	if (!block)
		dDebug(0, "Not enough memory %zu, %d", sizeof(T), 0);
	return new (block) T(arguments...);
}

template <class T>
void delete_record(T*& record) {
	if (record) {
		record->~T();
		TaggedDelete(record);
	}
	record = nullptr;
}

} // namespace

void dInitPhysicsMemory(i32 tempBytes, i32 worldBytes) {
	dCreateMemoryManagers(tempBytes, worldBytes);
	dCreatePhysicsRegistry();
}

void dCreateMemoryManagers(i32 tempBytes, i32 worldBytes) {
	if (g_temp_memory)
		dDebug(0, "Temp memory manager alredy created");
	if (g_world_memory)
		dDebug(0, "World memory manager alredy created");
	g_world_memory = make_record<dxMemoryManager>(static_cast<u32>(worldBytes), 1u);
	g_free_blocks = make_record<FreeBlocks>();
	g_temp_memory = make_record<dxMemoryManager>(static_cast<u32>(tempBytes), 0u);
}

void dDestroyMemoryManagers() {
	if (!g_temp_memory)
		dDebug(0, "Temp memory manager not created");
	if (!g_world_memory)
		dDebug(0, "World memory manager not created");
	dForgetAllObjects();
	delete_record(g_free_blocks);
	delete_record(g_world_memory);
	delete_record(g_temp_memory);
}

void* dWorldAlloc(size_t bytes) {
	if (!g_world_memory)
		dDebug(0, "World memory manager not created");
	if (bytes)
		if (void* block = g_free_blocks->Take(aligned(bytes)))
			return std::memset(block, 0, aligned(bytes));
	return g_world_memory->Alloc(bytes);
}

void* dTempAlloc(size_t bytes) {
	if (!g_temp_memory)
		dDebug(0, "Temp memory manager not created");
	return g_temp_memory->Alloc(bytes);
}

void dWorldFree(void* block, size_t bytes) {
	// Objects that outlive the world, or never lay in its memory, have nothing to give back.
	if (!block || !bytes || !g_world_memory || block < g_world_memory->raw || block >= g_world_memory->cursor)
		return;
	std::memset(block, 0, aligned(bytes));
	g_free_blocks->Give(block, aligned(bytes));
}

size_t dWorldMemoryLeft() {
	return g_world_memory ? g_world_memory->capacity - g_world_memory->Used() : 0;
}

void dMemoryBeginStep(dReal step) {
	if (g_free_blocks)
		g_free_blocks->clock += step;
	dTempRewind();
}

void dTempRewind() {
	if (g_temp_memory)
		g_temp_memory->cursor = g_temp_memory->raw;
}

void dResizeTempMemory(i32 bytes) {
	if (!g_temp_memory)
		dDebug(0, "Temp memory manager not created");
	if (g_temp_memory->capacity == static_cast<u32>(bytes)) {
		dTempRewind();
		return;
	}
	delete_record(g_temp_memory);
	g_temp_memory = make_record<dxMemoryManager>(static_cast<u32>(bytes), 0u);
}

void* dWorldMemoryRealloc(void* old, size_t oldBytes, size_t newBytes) {
	if (newBytes <= oldBytes)
		return old;
	void* block = dWorldAlloc(newBytes);
	if (oldBytes)
		std::memcpy(block, old, oldBytes);
	std::memset(static_cast<u8*>(block) + oldBytes, 0, newBytes - oldBytes);
	dWorldFree(old, oldBytes);
	return block;
}

static const dxMemoryManager* manager(i32 which) {
	return which == 0 ? g_world_memory : which == 1 ? g_temp_memory : nullptr;
}

i32 dGetMemoryCurrent(i32 which) {
	return manager(which) ? static_cast<i32>(manager(which)->Used()) : -1;
}

i32 dGetMemoryPeak(i32 which) {
	return manager(which) ? static_cast<i32>(manager(which)->peak) : -1;
}

} // namespace physics
