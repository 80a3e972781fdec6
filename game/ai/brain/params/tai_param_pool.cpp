#include "game/ai/brain/params/tai_param_pool.h"

#include <algorithm>
#include <utility>

#include "game/core/must.h"
#include "game/core/tagged_memory.h"

void CTAIParamPool::Init(i32 slots, i32 capacity) {
	static constexpr i32 HIGHEST_CAPACITY = 32767;
	MUST(!m_pValues && slots > 0 && capacity > 0 && capacity <= HIGHEST_CAPACITY);
	m_nSlots = slots;
	m_pValues = static_cast<TAIParamValue*>(TaggedNew(size_t(GetElementSize()) * size_t(capacity), TAG_LEVEL));
	if (!m_pValues) {
		return;
	}
	m_pLinks = reinterpret_cast<u16*>(m_pValues + slots * capacity);
	m_nCapacity = capacity;
	for (i32 element = 0; element < capacity; element++) {
		m_pLinks[element] = u16(element + 1);
	}
}

void CTAIParamPool::Term() {
	if (m_pValues) {
		TaggedDelete(std::exchange(m_pValues, nullptr));
		m_pLinks = nullptr;
		m_nCapacity = m_nHead = m_nUsed = 0;
	}
}

void CTAIParamPool::Alloc(TAIParamHandle& handle) {
	handle.values = nullptr;
	handle.element = TAIParamHandle::None;
	if (m_nHead == m_nCapacity) {
		return;
	}
	handle.element = u16(m_nHead);
	handle.values = m_pValues + m_nHead * m_nSlots;
	std::fill_n(handle.values, m_nSlots, TAIParamValue{});
	m_nHead = std::exchange(m_pLinks[m_nHead], InUse);
	m_nUsed++;
}

void CTAIParamPool::Free(u16 element) {
	MUST(element < m_nCapacity && m_pLinks[element] == InUse);
	m_pLinks[element] = u16(m_nHead);
	m_nHead = element;
	m_nUsed--;
}
