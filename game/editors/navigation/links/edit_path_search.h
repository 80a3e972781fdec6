// The shortest way between two nodes of the node editor.
#pragma once

#include "game/ai/navigation/graph/indexator_memory.h"

class CNodeEditor;
struct TEditLink;
struct TEditNode;

// For many searches in a graph that may lose links in the meantime. Its memory has a tag of its own, so only one can exist
// at a time.
class CEditPathSearch {
public:
	explicit CEditPathSearch(const CNodeEditor& editor);

	// Finds a way that doesn't use the given link. False when there is none.
	bool FindShortestPath(const TEditNode& start, const TEditNode& goal, const TEditLink* excluded);
	// These refer to the last way: its length up to a node, and the node before that one, or -1 at the start.
	f32 GetCost(i32 id) const { return m_Costs[size_t(id)]; }
	i32 GetParent(i32 id) const { return m_Parents[size_t(id)]; }

private:
	static constexpr size_t CAPACITY = 32768; // size of the heap; the search gives up when it is full

	struct Entry {
		f32 cost;
		i32 node;
		bool operator<(const Entry& other) const { return cost > other.cost; } // puts the cheapest on top
	};
	struct Tag {
		Tag();
		~Tag() { FreeIndexatorTag(); }
	};

	bool Push(i32 node, i32 parent, f32 cost);

	const CNodeEditor& m_Editor;
	const Tag m_Tag; // must outlive the arrays that use it
	TWorkArray<Entry> m_Heap;
	TWorkArray<f32> m_Costs;
	TWorkArray<i32> m_Parents;
};
