// Keeps the impact effects of a whole level within bounds.
#pragma once

#include <algorithm>

#include "game/core/tagged_memory.h"

// Each effect takes a slot until its sound is over.
class ImpactSlots {
public:
	void Create(i32 capacity) {
		m_nCapacity = std::max(capacity, 1);
		m_pEnds = static_cast<TMoment*>(TaggedNew(sizeof(TMoment) * size_t(m_nCapacity), TAG_LEVEL));
		if (!m_pEnds) {
			m_nCapacity = 0;
		}
	}
	void Free() {
		TaggedDelete(m_pEnds);
		m_pEnds = nullptr;
		m_nCapacity = m_nUsed = 0;
	}
	void Clear() { m_nUsed = 0; }
	bool HasRoom(i32 limit) const { return m_nUsed < m_nCapacity && m_nUsed <= limit; }
	void Take(TMoment end) { m_pEnds[m_nUsed++] = end; }
	void Expire(TMoment now) {
		m_nUsed = i32(std::remove_if(m_pEnds, m_pEnds + m_nUsed, [now](TMoment end) { return end < now; }) - m_pEnds);
	}

private:
	TMoment* m_pEnds = nullptr;
	i32 m_nCapacity = 0;
	i32 m_nUsed = 0;
};
