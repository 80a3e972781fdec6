// The shortest way between two nodes of the node editor.
#pragma once

#include "game/ai/navigation/graph/indexator_memory.h"

class CNodeEditor;
struct TEditLink;
struct TEditNode;

// For many searches in a graph that may lose links between them. Its memory has a tag of its own, so one exists at a time.
class CEditPathSearch {
public:
	explicit CEditPathSearch(const CNodeEditor& editor);

	// Without using one of the links. False when there is no way.
	bool FindShortestPath(const TEditNode& start, const TEditNode& goal, const TEditLink* excluded);
	// Of the way found last: its length up to a node on it, and the node before that one, -1 at the start.
	f32 GetCost(i32 id) const { return m_Costs[size_t(id)]; }
	i32 GetParent(i32 id) const { return m_Parents[size_t(id)]; }

private:
	static constexpr size_t CAPACITY = 32768; // of the heap; where more waits the search gives up

	struct Entry {
		f32 cost;
		i32 node;
		bool operator<(const Entry& other) const { return cost > other.cost; } // the cheapest on top
	};
	struct Tag {
		Tag();
		~Tag() { FreeIndexatorTag(); }
	};

	bool Push(i32 node, i32 parent, f32 cost);

	const CNodeEditor& m_Editor;
	const Tag m_Tag; // outlives the arrays in it
	TWorkArray<Entry> m_Heap;
	TWorkArray<f32> m_Costs;
	TWorkArray<i32> m_Parents;
};
