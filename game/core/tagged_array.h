// A fixed number of objects in the host's memory.
#pragma once

#include <memory>

#include "game/core/tagged_memory.h"

template <class T>
class TTaggedArray {
public:
	TTaggedArray() = default;
	~TTaggedArray() { Free(); }
	TTaggedArray(const TTaggedArray&) = delete;
	TTaggedArray& operator=(const TTaggedArray&) = delete;

	// Replaces the old objects by newCount new ones. Without memory the array becomes empty, and the answer is false.
	bool Allocate(i32 newCount, i32 tag) {
		Free();
		if (newCount > 0) {
			m_pObjects = static_cast<T*>(TaggedNew(sizeof(T) * size_t(newCount), tag));
			if (!m_pObjects) {
				return false;
			}
			std::uninitialized_value_construct_n(m_pObjects, newCount);
			m_nCount = newCount;
		}
		return true;
	}
	void Free() {
		std::destroy_n(m_pObjects, m_nCount);
		TaggedDelete(m_pObjects);
		m_pObjects = nullptr;
		m_nCount = 0;
	}

	i32 GetCount() const { return m_nCount; }
	bool Has(i32 index) const { return index >= 0 && index < m_nCount; }
	T& operator[](i32 index) { return m_pObjects[index]; }
	const T& operator[](i32 index) const { return m_pObjects[index]; }
	T* begin() { return m_pObjects; }
	T* end() { return m_pObjects + m_nCount; }
	const T* begin() const { return m_pObjects; }
	const T* end() const { return m_pObjects + m_nCount; }

private:
	T* m_pObjects = nullptr;
	i32 m_nCount = 0;
};
