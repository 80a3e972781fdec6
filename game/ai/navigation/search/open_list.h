// The one open list of the navigation.
#pragma once

#include <bit>

#include "game/ai/navigation/graph/node_records.h"
#include "game/core/must.h"

// Path searches keep their open nodes here as a heap on f, from place 1 on; floods use it as a queue and
// FindNodeHeap for its candidates. So none of them runs inside another.
inline constexpr u32 OPEN_LIST_SIZE = 16384;

// A node's key and id in one word, which is read and written as a whole. Keys are never below 0, so that they
// compare like their bits.
class TOpenNode {
public:
	TOpenNode() = default;
	TOpenNode(i32 id, f32 key) : m_nWord(u64(id + 1) << 32 | std::bit_cast<u32>(key)) {}
	// Comes behind every node.
	static TOpenNode End() {
		TOpenNode end;
		end.m_nWord = ~u64(0);
		return end;
	}
	// Written so that it needs no branch.
	static TOpenNode Choose(bool first, TOpenNode a, TOpenNode b) {
		b.m_nWord ^= (a.m_nWord ^ b.m_nWord) & -u64(first);
		return b;
	}

	i32 GetId() const { return i32(m_nWord >> 32) - 1; }
	f32 GetKey() const { return std::bit_cast<f32>(u32(m_nWord)); }
	bool operator<(TOpenNode other) const { return u32(m_nWord) < u32(other.m_nWord); }

private:
	u64 m_nWord; // 0 is nobody, with the lowest key
};

// The place before the first one is always free, and End follows the last node of a heap.
extern TOpenNode g_OpenList[OPEN_LIST_SIZE * 2];
// The last place of each node, by its id + 1; 0 when a search has taken it off the list.
extern u16 g_OpenPlaces[OPEN_LIST_SIZE + 1];

// Above 0 while somebody uses the list.
extern u32 g_nSearchNesting;

// Hold one of these as long as a search or flood needs the list. Nobody else may begin a search in the meantime, so ask for
// paths and nearest nodes before or afterwards.
class COpenListUse {
public:
	COpenListUse() {
		MUST(g_nSearchNesting == 0);
		g_nSearchNesting++;
	}
	~COpenListUse() { g_nSearchNesting--; }
	COpenListUse(const COpenListUse&) = delete;
	COpenListUse& operator=(const COpenListUse&) = delete;
};

// Which of two children with equal keys a heap moves up.
enum HeapTie { HT_LEFT, HT_RIGHT };

inline void OpenListPut(size_t place, TOpenNode node) {
	g_OpenList[place] = node;
	g_OpenPlaces[node.GetId() + 1] = u16(place);
}

// Puts a node there, or as far above as its key belongs: a new one, or one whose key has become lower. Most rise by one
// place or not at all, and which do is hard to foretell, so those two go without a branch.
inline void OpenListRaise(size_t place, TOpenNode node) {
	if (node < g_OpenList[place / 4]) [[unlikely]] {
		for (; node < g_OpenList[place / 2]; place /= 2) {
			OpenListPut(place, g_OpenList[place / 2]);
		}
		OpenListPut(place, node);
	} else {
		const TOpenNode above = g_OpenList[place / 2];
		const bool rises = node < above;
		OpenListPut(place, TOpenNode::Choose(rises, above, node));
		OpenListPut(place / 2, TOpenNode::Choose(rises, node, above));
	}
}

// Puts a node at a place of the list, or with place 0 behind the last one.
inline void OpenListPush(u32& count, TOpenNode node, u32 place = 0) {
	count += place == 0;
	g_OpenList[count * 2] = g_OpenList[count * 2 + 1] = TOpenNode::End();
	OpenListRaise(place ? place : count, node);
}

// Takes the node with the lowest key off a list of that length.
template <HeapTie tie = HT_RIGHT>
[[gnu::always_inline]] inline i32 OpenListPop(u32 count) {
	const i32 top = g_OpenList[1].GetId();
	const TOpenNode last = g_OpenList[count];
	g_OpenList[count] = TOpenNode::End();
	size_t place = 1;
	for (size_t child;; place = child) {
		child = place * 2;
		child = tie == HT_RIGHT ? child + 1 - size_t(g_OpenList[child] < g_OpenList[child + 1])
		                        : child + size_t(g_OpenList[child + 1] < g_OpenList[child]);
		if (!(g_OpenList[child] < last)) {
			break;
		}
		OpenListPut(place, g_OpenList[child]);
	}
	OpenListPut(place, last);
	g_OpenPlaces[top + 1] = 0;
	return top;
}
