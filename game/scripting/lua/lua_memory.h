// Where the interpreter's values live.
#pragma once

#include <cstddef>

// Scripts make and drop small values in every frame. They get places of a few sizes, cut from larger blocks and used again, so that
// the heap isn't asked once the scripts have run for a while.
class CLuaMemory {
public:
	CLuaMemory() = default;
	~CLuaMemory() { Release(); }
	CLuaMemory(const CLuaMemory&) = delete;

	// The interpreter's one operation: makes, moves or, with a new size of 0, releases a value. Null without memory.
	void* Resize(void* value, size_t oldSize, size_t newSize);
	// When the interpreter has released all its values.
	void Release();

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
