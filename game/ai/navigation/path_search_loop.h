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
	CNodeStorage& storage = *this->m_pStorage;
	const u32 stamp = storage.searchStamp++;
	g_nSearchNesting++;
	this->BeginSearch();

	TNodeSearchState& start = storage.searchStates[this->m_pStartNode->id];
	start.parent = NO_NODE;
	start.g = 0;
	start.h = this->Heuristic(*this->m_pStartNode);
	this->UpdateCost(start, *this->m_pStartNode, nullptr);
	open.Push(start, stamp);

	TNavNode* goal = nullptr;
	while (!open.IsEmpty()) {
		TNodeSearchState& state = open.Pop();
		TNavNode& node = storage.nodes[&state - storage.searchStates];
		if (this->IsGoal(node)) {
			goal = &node;
			break;
		}
		for (i32 i = 0; i < node.linkCount; i++) {
			const TNavLink& link = node.links[i];
			TNodeSearchState& next = storage.searchStates[link.target];
			const bool known = next.stamp == stamp;
			// No cost is below 0, so that most known nodes need no look at the link.
			if (known && !(next.g - state.g > LEAST_GAIN)) {
				continue;
			}
			const f32 cost = this->TestLink(node, link);
			const f32 way = std::max(cost, 0.0f) + state.g;
			if (!std::isfinite(cost) || (known && !(next.g - way > LEAST_GAIN))) {
				continue;
			}
			const TNavNode& target = storage.nodes[link.target];
			next.g = way;
			next.parent = node.id;
			next.linkIndex = i16(i);
			if (!known) {
				next.h = this->Heuristic(target);
			}
			this->UpdateCost(next, target, &link);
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
