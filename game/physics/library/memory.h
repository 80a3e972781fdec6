// The two arenas of a physics world. World memory contains everything that lasts as long as the world. Temporary memory
// contains what a single step needs, and is cleared before the next one. Blocks are aligned to 32 bytes.
//
// The block of a destroyed object is reused for another object of the same size, but only after two seconds of world time.
// Until then game code may still ask destroyed bodies and joints for their world, and must get null.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

// Makes both arenas and the object registry.
void dInitPhysicsMemory(i32 tempBytes, i32 worldBytes);
void dCreateMemoryManagers(i32 tempBytes, i32 worldBytes);
// Every pointer into either arena is dead afterwards.
void dDestroyMemoryManagers();

// When memory is exhausted, the process ends through dDebug, so the result is never null.
void* dWorldAlloc(size_t bytes);
void* dTempAlloc(size_t bytes);

// Gives back a block of world memory; null is allowed. It reads as zeros from now on.
void dWorldFree(void* block, size_t bytes);

// Bytes of world memory that were never used.
size_t dWorldMemoryLeft();

void dTempRewind();
// Rewinds, and lets the blocks of destroyed objects grow older by the step.
void dMemoryBeginStep(dReal step);
void dResizeTempMemory(i32 bytes);

// Returns the same block if it is large enough. Otherwise a new one with the old contents, followed by zeros.
void* dWorldMemoryRealloc(void* old, size_t oldBytes, size_t newBytes);

// Which: 0 world, 1 temporary memory; -1 for any other. Used bytes now, and the most that were ever used.
i32 dGetMemoryCurrent(i32 which);
i32 dGetMemoryPeak(i32 which);

// Begins a step: moves the world's clock and step counter on and rewinds temporary memory. Frame number and time are
// the game's.
void dWorldBeginStep(dxWorld* world, dReal step, i32 frame, u32 time);

// Zero-filled arrays of plain values.
template <class T>
T* dWorldAllocArray(size_t count) {
	T* array = static_cast<T*>(dWorldAlloc(count * sizeof(T)));
	for (size_t i = 0; i < count; i++)
		array[i] = T();
	return array;
}

template <class T>
T* dTempAllocArray(size_t count) {
	return static_cast<T*>(dTempAlloc(count * sizeof(T)));
}

} // namespace physics
