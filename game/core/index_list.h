// Numbered slots with a fixed capacity.
#pragma once

#include <cstddef>
#include <memory>
#include <new>

#include "engine/globals.h"
#include "engine/memory_manager.h"

// The slot released last is taken next, and iteration always runs in ascending order:
//     for (i32 slot : list)
// The present slot may be released during iteration.
template <class Payload>
class TIndexList {
public:
	explicit TIndexList(i32 wantedCapacity, MemoryTag tag = TAG_PERMANENT) {
		nodes = static_cast<Node*>(im->Alloc(sizeof(Node) * size_t(wantedCapacity), tag));
		capacity = nodes ? wantedCapacity : 0;
		Reset();
	}
	~TIndexList() {
		if (isOwner) {
			im->Free(nodes);
		}
	}
	TIndexList(const TIndexList&) = delete;
	TIndexList& operator=(const TIndexList&) = delete;

	// Releases every slot.
	void Reset() {
		head = tail = -1;
		freeHead = count = 0;
		for (i32 slot = 0; slot < capacity; slot++) {
			new (&nodes[slot]) Node{Payload(), slot + 1, -1, slot - 1};
		}
	}

	// A slot with a fresh payload, or -1 when the list is full.
	i32 Take() {
		if (freeHead == capacity) {
			return -1;
		}
		i32 slot = freeHead;
		Node& node = nodes[slot];
		freeHead = node.nextFree;
		node.nextFree = -1;
		// A released slot still knows its neighbours. A slot that was never used follows the highest one.
		(node.next == -1 ? tail : nodes[node.next].prev) = slot;
		(node.prev == -1 ? head : nodes[node.prev].next) = slot;
		std::destroy_at(&node.payload);
		new (&node.payload) Payload();
		count++;
		return slot;
	}

	// Takes a particular slot, as loading a game does; false when it isn't free.
	bool TakeAt(i32 wanted) {
		if (wanted < 0 || wanted >= capacity || IsUsed(wanted)) {
			return false;
		}
		i32 first = capacity;
		while (true) {
			i32 slot = Take();
			if (slot == wanted) {
				break;
			}
			nodes[slot].nextFree = MarkedOnTheWay;
			if (slot < first) {
				first = slot;
			}
		}
		// The slots that were taken to reach the wanted one are released again, so that the lowest comes first.
		for (i32 slot = first; slot < capacity && slot != -1;) {
			i32 next = nodes[slot].next;
			if (nodes[slot].nextFree == MarkedOnTheWay) {
				Release(slot);
			}
			slot = next;
		}
		return true;
	}

	// Puts the free slots into the order that they have after a load. Those below the last used slot are taken first, from the
	// highest down, and then those above it, from the lowest up.
	void OrderFreeAsLoaded() {
		const i32 last = tail;
		for (i32 slot = Take(); slot != -1; slot = Take()) {
			nodes[slot].nextFree = MarkedOnTheWay;
		}
		for (i32 slot = capacity - 1; slot > last; slot--) {
			Release(slot);
		}
		for (i32 slot = 0; slot < last; slot++) {
			if (nodes[slot].nextFree == MarkedOnTheWay) {
				Release(slot);
			}
		}
	}

	// From now on the lowest free slot is taken first.
	void SortFree() {
		i32 usedAbove = -1;
		freeHead = capacity;
		for (i32 slot = capacity - 1; slot >= 0; slot--) {
			if (IsUsed(slot)) {
				usedAbove = slot;
				continue;
			}
			// The lower slots are in use by the time this one is taken.
			nodes[slot].nextFree = freeHead;
			nodes[slot].next = usedAbove;
			nodes[slot].prev = slot - 1;
			freeHead = slot;
		}
	}

	void Release(i32 slot) {
		Node& node = nodes[slot];
		node.nextFree = freeHead;
		freeHead = slot;
		(node.next == -1 ? tail : nodes[node.next].prev) = node.prev;
		(node.prev == -1 ? head : nodes[node.prev].next) = node.next;
		count--;
	}

	bool IsUsed(i32 slot) const { return slot >= 0 && slot < capacity && nodes[slot].nextFree == -1; }
	Payload& operator[](i32 slot) { return nodes[slot].payload; }
	const Payload& operator[](i32 slot) const { return nodes[slot].payload; }
	// Null for a free slot.
	Payload* Get(i32 slot) { return IsUsed(slot) ? &nodes[slot].payload : nullptr; }
	const Payload* Get(i32 slot) const { return IsUsed(slot) ? &nodes[slot].payload : nullptr; }

	i32 GetFirst() const { return head; }
	i32 GetLast() const { return tail; }
	i32 GetNext(i32 slot) const { return nodes[slot].next; }
	i32 GetPrevious(i32 slot) const { return nodes[slot].prev; }
	i32 GetCount() const { return count; }
	i32 GetCapacity() const { return capacity; }

	struct Iterator {
		const TIndexList& list;
		i32 slot;

		i32 operator*() const { return slot; }
		Iterator& operator++() {
			slot = list.GetNext(slot); // it may have been released, but still knows its successor
			return *this;
		}
		bool operator!=(const Iterator& other) const { return slot != other.slot; }
	};
	Iterator begin() const { return {*this, head}; }
	Iterator end() const { return {*this, -1}; }

protected:
	struct Node {
		Payload payload;
		i32 nextFree; // -1 while the slot is used
		i32 next;
		i32 prev;
	};

	// The memory has room for that many nodes, and somebody else frees it.
	TIndexList(std::byte* place, i32 capacity) : capacity(capacity), nodes(reinterpret_cast<Node*>(place)), isOwner(false) { Reset(); }

private:
	static constexpr i32 MarkedOnTheWay = -2;

	i32 head, tail, freeHead, capacity, count;
	Node* nodes;
	bool isOwner = true;
};

// The same with the slots inside the object.
template <class Payload, i32 Capacity>
class TFixedIndexList : public TIndexList<Payload> {
public:
	TFixedIndexList() : TIndexList<Payload>(m_Place, Capacity) {}

private:
	using Node = typename TIndexList<Payload>::Node;

	alignas(Node) std::byte m_Place[sizeof(Node) * Capacity];
};
