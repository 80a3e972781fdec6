// Memory for classes of entities that exist only in a fixed number.
#pragma once

#include "engine/types.h"

// The slot freed last is taken next; after Relink the lowest comes first. A class uses the pool in its operators new and
// delete, so that nobody else needs to know about it.
template <class Entity, i32 CAPACITY>
class EntityPool {
public:
	EntityPool() { Relink(); }

	// Frees every slot; no entity of the pool may exist at that time.
	void Relink() {
		for (i32 slot = 0; slot < CAPACITY; slot++) {
			m_NextFree[slot] = slot + 1;
		}
		m_nFreeHead = 0;
	}

	// Null when all are in use.
	void* Take() {
		const i32 slot = m_nFreeHead;
		if (slot == CAPACITY) {
			return nullptr;
		}
		m_nFreeHead = m_NextFree[slot];
		m_NextFree[slot] = IN_USE;
		return m_Slots[slot].memory;
	}

	i32 CountFree() const {
		i32 count = 0;
		for (i32 slot = m_nFreeHead; slot != CAPACITY; slot = m_NextFree[slot]) {
			count++;
		}
		return count;
	}

	void Give(void* memory) {
		const i32 slot = i32(static_cast<Slot*>(memory) - m_Slots);
		m_NextFree[slot] = m_nFreeHead;
		m_nFreeHead = slot;
	}

	// Iterates over the living entities in the order of their slots: start with null, and stop when null comes back.
	Entity* GetNext(const Entity* previous) {
		i32 slot = previous ? i32(reinterpret_cast<const Slot*>(previous) - m_Slots) + 1 : 0;
		while (slot < CAPACITY && m_NextFree[slot] != IN_USE) {
			slot++;
		}
		return slot < CAPACITY ? reinterpret_cast<Entity*>(m_Slots[slot].memory) : nullptr;
	}

private:
	static constexpr i32 IN_USE = -1;

	struct Slot {
		alignas(Entity) u8 memory[sizeof(Entity)];
	};

	i32 m_nFreeHead = 0;
	i32 m_NextFree[CAPACITY];
	Slot m_Slots[CAPACITY];
};
