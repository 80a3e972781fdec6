// The memory for the interpreter's values.
#pragma once

#include <cstddef>
#include <cstdint>

// Scripts make and drop small values in every frame. These get places of a few fixed sizes, cut from larger blocks and
// reused, so that scripts no longer need the heap once they have run for a while.
class CLuaMemory {
public:
	CLuaMemory() = default;
	~CLuaMemory() { Release(); }
	CLuaMemory(const CLuaMemory&) = delete;

	// The interpreter's only memory operation: it allocates, moves or, with a new size of 0, frees a value. Null without
	// memory.
	void* Resize(void* value, size_t oldSize, size_t newSize);
	// Call this when the interpreter has freed all its values.
	void Release();

	size_t m_nMost = SIZE_MAX; // bytes of one value: a larger one gets no memory

private:
	static constexpr size_t STEP = 16, LARGEST = 512, BLOCK = 32768;
	struct Link {
		Link* next;
	};

	void* Alloc(size_t size);
	void Free(void* value, size_t size);

	Link* m_pFree[LARGEST / STEP] = {}; // for each size
	Link* m_pBlocks = nullptr;
	std::byte* m_pUncut = nullptr; // the rest of the newest block
	size_t m_nUncut = 0;
};
