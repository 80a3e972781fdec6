#include "game/scripting/lua/lua_memory.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "game/core/tagged_memory.h"

static size_t RoundUp(size_t size, size_t step) {
	return (size + step - 1) / step * step;
}

void* CLuaMemory::Alloc(size_t size) {
	if (size > LARGEST) {
		return size > m_nMost ? nullptr : LibAlloc(size);
	}
	size = RoundUp(size, STEP);
	Link*& free = m_pFree[size / STEP - 1];
	if (free) {
		return std::exchange(free, free->next);
	}
	if (m_nUncut < size) {
		Link* block = static_cast<Link*>(LibAlloc(BLOCK));
		if (!block) {
			return nullptr;
		}
		block->next = std::exchange(m_pBlocks, block);
		m_pUncut = reinterpret_cast<std::byte*>(block) + STEP;
		m_nUncut = BLOCK - STEP;
	}
	m_nUncut -= size;
	return std::exchange(m_pUncut, m_pUncut + size);
}

void CLuaMemory::Free(void* value, size_t size) {
	if (size > LARGEST) {
		TaggedDelete(value);
	} else if (value) {
		Link*& free = m_pFree[RoundUp(size, STEP) / STEP - 1];
		free = new (value) Link{free};
	}
}

void* CLuaMemory::Resize(void* value, size_t oldSize, size_t newSize) {
	if (newSize == 0) {
		Free(value, oldSize);
		return nullptr;
	}
	if (value && std::max(oldSize, newSize) <= LARGEST && RoundUp(oldSize, STEP) == RoundUp(newSize, STEP)) {
		return value;
	}
	void* moved = Alloc(newSize);
	if (moved && value) {
		memcpy(moved, value, std::min(oldSize, newSize));
		Free(value, oldSize);
	}
	// Making a value smaller must not fail. Without memory it stays where it is.
	return moved || newSize > oldSize ? moved : value;
}

void CLuaMemory::Release() {
	while (m_pBlocks) {
		TaggedDelete(std::exchange(m_pBlocks, m_pBlocks->next));
	}
	std::fill(std::begin(m_pFree), std::end(m_pFree), nullptr);
	m_pUncut = nullptr;
	m_nUncut = 0;
}
