#include "game/editors/navigation/links/edit_path_search.h"

#include <limits>

#include "game/editors/navigation/node_editor.h"

CEditPathSearch::Tag::Tag() {
	static constexpr size_t BOOKKEEPING = 1000;
	AllocIndexatorTag(i32(CAPACITY * sizeof(Entry) + CNodeEditor::MAX_EDIT_NODES * (sizeof(f32) + sizeof(i32)) + BOOKKEEPING));
}

CEditPathSearch::CEditPathSearch(const CNodeEditor& editor)
	: m_Editor(editor), m_Costs(CNodeEditor::MAX_EDIT_NODES), m_Parents(CNodeEditor::MAX_EDIT_NODES) {
	m_Heap.reserve(CAPACITY);
}

// False when the heap is full.
bool CEditPathSearch::Push(i32 node, i32 parent, f32 cost) {
	if (m_Heap.size() >= CAPACITY - 1) {
		return false;
	}
	m_Costs[size_t(node)] = cost;
	m_Parents[size_t(node)] = parent;
	m_Heap.push_back({cost, node});
	std::push_heap(m_Heap.begin(), m_Heap.end());
	return true;
}

bool CEditPathSearch::FindShortestPath(const TEditNode& start, const TEditNode& goal, const TEditLink* excluded) {
	static constexpr f32 LEAST_GAIN = 0.1f;
	std::fill(m_Costs.begin(), m_Costs.end(), std::numeric_limits<f32>::max());
	m_Heap.clear();
	Push(start.id, NO_NODE, 0);
	while (!m_Heap.empty()) {
		const Entry entry = m_Heap.front();
		std::pop_heap(m_Heap.begin(), m_Heap.end());
		m_Heap.pop_back();
		if (entry.node == goal.id) {
			return true;
		}
		if (entry.cost > GetCost(entry.node)) {
			continue; // a shorter way has been found since
		}
		for (const TEditLink* link = m_Editor.nodes[entry.node].linkHead; link; link = link->next) {
			const f32 cost = entry.cost + link->length;
			if (link != excluded && m_Editor.nodes.IsUsed(link->target) && GetCost(link->target) - cost >= LEAST_GAIN &&
			    !Push(link->target, entry.node, cost)) {
				return false;
			}
		}
	}
	return false;
}
