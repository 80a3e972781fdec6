// A short list of entities that triggers and doors save with themselves.
#pragma once

#include <algorithm>

#include "engine/stream/media.h"
#include "engine/types.h"

// Whether it is the index of a player, or of a vehicle with somebody in it: these make a trigger or a door "crewed".
bool IsPlayerOrCrewed(i32 entity);

// Indices in the order in which they came. Who comes when the list is full is left out.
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
	// Answers whether it was there.
	bool Remove(i32 entity) {
		const i32* place = std::find(begin(), end(), entity);
		if (place == end()) {
			return false;
		}
		std::copy(place + 1, end(), m_Indices + (place - begin()));
		m_nCount--;
		return true;
	}
	void Clear() { m_nCount = 0; }
	bool HasPlayer() const { return std::any_of(begin(), end(), IsPlayerOrCrewed); }
	const i32* begin() const { return m_Indices; }
	const i32* end() const { return m_Indices + m_nCount; }

	// What a save has too many of is read and left out.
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
