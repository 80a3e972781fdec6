// The body of TNodeSearch. Who defines a criterion includes it and instantiates the search there.
#pragma once

#include <cmath>

#include "game/ai/navigation/open_list.h"
#include "game/ai/navigation/path_search.h"

// A way must be shorter by more than that to replace the one before.
inline constexpr f32 LEAST_GAIN = 0.1f;

struct THeapOpenList {
	u32 count = 0;

	bool IsEmpty() const { return count == 0; }
	TNodeSearchState& Pop() { return OpenListPop(count); }
	void Push(TNodeSearchState& state, u32 stamp) { OpenListPush(count, state, stamp); }
	void Update(const TNodeSearchState& state) {
		const u32 position = u32(state.heapPosition);
		OpenListUp(position);
		OpenListDown(count, position);
	}
};

template <class TCriterion>
CNodePath* TNodeSearch<TCriterion>::Search(CTAIMaster* owner) {
	return this->MakeResult(owner, FindGoal(THeapOpenList()));
}

template <class TCriterion>
template <class TOpenList>
TNavNode* TNodeSearch<TCriterion>::FindGoal(TOpenList open) {
	if (!this->IsComplete()) {
		return nullptr;
	}
	TNavNode* const nodes = this->m_pStorage->nodes;
	TNodeSearchState* const states = this->m_pStorage->searchStates;
	const u32 stamp = this->m_pStorage->searchStamp++;
	g_nSearchNesting++;
	this->BeginSearch();

	TNodeSearchState& start = states[this->m_pStartNode->id];
	start.parent = NO_NODE;
	start.g = 0;
	start.h = this->Heuristic(*this->m_pStartNode);
	this->UpdateCost(start, *this->m_pStartNode, nullptr);
	open.Push(start, stamp);

	TNavNode* goal = nullptr;
	while (!open.IsEmpty()) {
		TNodeSearchState& state = open.Pop();
		const i32 id = i32(&state - states);
		TNavNode& node = nodes[id];
		if (this->IsGoal(node)) {
			goal = &node;
			break;
		}
		const f32 before = state.g;
		const TNavLink* const end = node.links + node.linkCount;
		for (const TNavLink* link = node.links; link != end; link++) {
			TNodeSearchState& next = states[link->target];
			const bool known = next.stamp == stamp;
			// No cost is below 0, so that most known nodes need no look at the link.
			if (known && !(next.g - before > LEAST_GAIN)) {
				continue;
			}
			const f32 cost = this->TestLink(node, *link);
			const f32 way = std::max(cost, 0.0f) + before;
			if (!std::isfinite(cost) || (known && !(next.g - way > LEAST_GAIN))) {
				continue;
			}
			const TNavNode& target = nodes[link->target];
			next.g = way;
			next.parent = i16(id);
			next.linkIndex = i16(link - node.links);
			if (!known) {
				next.h = this->Heuristic(target);
			}
			this->UpdateCost(next, target, link);
			if (known && next.status == NSS_OPEN) {
				open.Update(next);
			} else {
				open.Push(next, stamp);
			}
		}
		state.status = NSS_CLOSED;
	}
	g_nSearchNesting--;
	return goal;
}
