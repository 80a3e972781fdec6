// The body of TNodeSearch. Files that define a criterion include this, and instantiate the search for it.
#pragma once

#include <cmath>

#include "game/ai/navigation/search/link_scan.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/ai/navigation/search/path_search.h"
#include "game/core/work_counts.h"

// A way must be shorter by more than that to replace the one before.
inline constexpr f32 LEAST_GAIN = 0.1f;

struct THeapOpenList {
	u32 count = 0;

	bool IsEmpty() const { return count == 0; }
	i32 GetTop() const { return g_OpenList[1].GetId(); }
	void Pop() { OpenListPop(count--); }
	// The place is that of a node that is open already, otherwise 0. A better way never increases a node's key.
	void Put(TOpenNode node, u32 place) { OpenListPush(count, node, place); }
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
	TNavNode* const nodes = storage.nodes;
	TNodeSearchState* const states = storage.searchStates;
	f32* const ways = storage.ways;
	u16* const reached = storage.reached;
	const u32 stamp = storage.searchStamp++;
	const COpenListUse use;
	g_WorkCounts.searches++;
	storage.ForgetWays();
	this->BeginSearch();

	const i32 startId = this->m_pStartNode->id;
	TNodeSearchState& start = states[startId];
	ways[startId] = start.g = 0;
	start.stamp = stamp;
	start.h = this->Heuristic(*this->m_pStartNode);
	start.parent = NO_NODE;
	this->UpdateCost(start, *this->m_pStartNode, nullptr);
	open.Put({startId, start.f}, 0);
	reached[0] = u16(startId);
	u32 reachedCount = 1;

	const f32 leastFactor = this->GetLeastFactor();
	TNavNode* goal = nullptr;
	while (!open.IsEmpty()) {
		const i32 id = open.GetTop();
		TNavNode& node = nodes[id];
		if (this->IsGoal(node)) {
			goal = &node;
			break;
		}
		const f32 before = ways[id];
		const auto refuse = [=](const TNavLink* links) {
			return GetBits(ReadWays(links, ways) - (before + ReadLengths(links) * leastFactor) <= LEAST_GAIN);
		};
		i32 begin = 0;
		do {
			u64 chosen = ChooseLinks(node, begin, refuse);
			// This makes the processor repair the list while it waits for the nodes behind the links.
			if (begin == 0) {
				open.Pop();
			}
			for (; chosen; chosen &= chosen - 1) {
				const i32 index = begin + std::countr_zero(chosen);
				const TNavLink& link = node.links[index];
				const f32 cost = this->TestLink(node, link);
				const f32 way = std::max(cost, 0.0f) + before, old = ways[link.target];
				if (!std::isfinite(cost) || !(old - way > LEAST_GAIN)) {
					continue;
				}
				const TNavNode& target = nodes[link.target];
				__builtin_prefetch(target.links);
				const bool isNew = old >= CNodeStorage::UNREACHED;
				reached[reachedCount] = u16(link.target);
				reachedCount += isNew;

				TNodeSearchState& next = states[link.target];
				ways[link.target] = next.g = way;
				next.stamp = stamp;
				next.h = this->Heuristic(target);
				next.parent = i16(id);
				next.linkIndex = i16(index);
				this->UpdateCost(next, target, &link);
				const u32 place = g_OpenPlaces[link.target + 1] & -u32(!isNew);
				open.Put({link.target, next.f}, place);
			}
			begin += LINK_BLOCK;
		} while (begin < node.linkCount);
	}
	storage.reachedCount = reachedCount;
	return goal;
}
