// A short list of entities, which triggers and doors save.
#pragma once

#include <algorithm>

#include "engine/stream/media.h"
#include "engine/types.h"

// Whether the index belongs to a player, or to a vehicle with somebody in it. Either makes a trigger or door "crewed".
bool IsPlayerOrCrewed(i32 entity);

// Indices in the order in which they were added. When the list is full, further ones are ignored.
template <i32 capacity>
class TEntityIndices {
public:
	i32 GetCount() const { return m_nCount; }
	bool IsEmpty() const { return m_nCount == 0; }
	bool Has(i32 entity) const { return std::find(begin(), end(), entity) != end(); }
	void Add(i32 entity) {
		if (m_nCount < capacity) {
			m_Indices[m_nCount++] = entity;
		}
	}
	// Returns whether it was in the list.
	bool Remove(i32 entity) {
		const i32 before = m_nCount;
		m_nCount = i32(std::remove(m_Indices, m_Indices + m_nCount, entity) - m_Indices);
		return m_nCount < before;
	}
	void Clear() { m_nCount = 0; }
	bool HasPlayer() const { return std::any_of(begin(), end(), IsPlayerOrCrewed); }
	const i32* begin() const { return m_Indices; }
	const i32* end() const { return m_Indices + m_nCount; }

	// Surplus entries of a save are read and dropped.
	void Archive(CMedia& media) {
		i32 count = m_nCount;
		media.ArchiveUnsigned(count);
		if (!media.saving && !media.failed) {
			m_nCount = 0;
		}
		for (i32 i = 0; i < count && !media.failed; i++) {
			i32 entity = media.saving ? m_Indices[i] : 0;
			media.Archive(entity);
			if (!media.saving && !media.failed) {
				Add(entity);
			}
		}
	}

private:
	i32 m_Indices[capacity];
	i32 m_nCount = 0;
};
