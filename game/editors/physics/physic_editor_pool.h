// Tables of fixed size for the physics editor's bodies, joints and shapes.
#pragma once

#include "engine/types.h"

// Records are named by their index. Iteration follows the order in which they were taken. A record that is released and
// taken again keeps its place, so that a deletion can be undone.
template <class T, i32 capacity>
class TPhysicEditorPool {
public:
	TPhysicEditorPool() { Clear(); }

	void Clear() {
		firstUsed = lastUsed = -1;
		firstFree = count = 0;
		for (i32 i = 0; i < capacity; i++) {
			slots[i].nextFree = i + 1;
			slots[i].next = -1;
			slots[i].previous = i - 1;
		}
	}

	// A fresh record, or -1 when all are in use.
	i32 Allocate() {
		const i32 index = firstFree;
		if (index == capacity) {
			return -1;
		}
		Slot& slot = slots[index];
		firstFree = slot.nextFree;
		slot.nextFree = IN_USE;
		(slot.next == -1 ? lastUsed : slots[slot.next].previous) = index;
		(slot.previous == -1 ? firstUsed : slots[slot.previous].next) = index;
		slot.value = T();
		count++;
		return index;
	}

	void Release(i32 index) {
		if (!IsUsed(index)) {
			return;
		}
		Slot& slot = slots[index];
		(slot.next == -1 ? lastUsed : slots[slot.next].previous) = slot.previous;
		(slot.previous == -1 ? firstUsed : slots[slot.previous].next) = slot.next;
		slot.nextFree = firstFree;
		firstFree = index;
		count--;
	}

	bool IsUsed(i32 index) const { return index >= 0 && index < capacity && slots[index].nextFree == IN_USE; }
	// Null for a record that isn't in use.
	T* Get(i32 index) { return IsUsed(index) ? &slots[index].value : nullptr; }
	const T* Get(i32 index) const { return IsUsed(index) ? &slots[index].value : nullptr; }
	// Each returns -1 after the last record.
	i32 GetFirst() const { return firstUsed; }
	i32 GetLast() const { return lastUsed; }
	i32 GetNext(i32 index) const { return slots[index].next; }
	i32 GetPrevious(i32 index) const { return slots[index].previous; }
	i32 GetCount() const { return count; }

private:
	static constexpr i32 IN_USE = -1;

	struct Slot {
		T value;
		i32 nextFree;
		i32 next;
		i32 previous;
	};

	i32 firstUsed;
	i32 lastUsed;
	i32 firstFree;
	i32 count;
	Slot slots[capacity];
};
