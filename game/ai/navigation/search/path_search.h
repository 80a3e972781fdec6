// The search for ways through a navigation graph.
#pragma once

#include <concepts>

#include "game/ai/navigation/search/search_criterion.h"

class TNodeMovement;

// A search with a criterion. Make one for each search:
//
//     TNodeSearch<TNodeMovement> search;
//     search.m_pStartNode = ...; search.m_pGoalNode = ...;
//     if (CNodePath* path = search.Search(nullptr)) ...
//
// This is an A* search that opens closed nodes again when it finds a better way to them. It allocates nothing apart from
// the path. All searches share the open list, so a criterion must not start another search.
template <class TCriterion>
class TNodeSearch : public TCriterion {
public:
	// The way, which must be returned with ReleasePath. Null when there is none, or when the options ask for another
	// result. It is counted in the owner's visits; the owner may be null. m_fResultLength tells whether there is a way.
	CNodePath* Search(CTAIMaster* owner);
	// Only the node that it finds; null without one.
	TNavNode* SearchNode() {
		this->m_wOptions |= NSO_GOAL_ONLY;
		Search(nullptr);
		return this->m_fResultLength >= 0 ? this->m_pStartNode : nullptr;
	}
	// The same as Search with a sorted open list, to compare both.
	CNodePath* SearchSorted(CTAIMaster* owner) requires std::same_as<TCriterion, TNodeMovement>;

private:
	template <class TOpenList>
	TNavNode* FindGoal(TOpenList open);
};

// The way of an actor to a known node, counted in his squad's visits. It may begin and end at locked nodes. Where the nearest
// node has no links, or no way leads on from it and it is behind a wall or on a table, the way begins at another node near him.
// Set all other values of the criterion before this call.
template <class TCriterion>
CNodePath* SearchWay(TNodeSearch<TCriterion>& search, CActor& actor, TNavNode* start, TNavNode* goal) {
	search.m_pActor = &actor;
	search.m_pStartNode = start;
	if (start && start != goal && start->linkCount == 0) {
		search.BeginBeside(actor);
	}
	search.m_pGoalNode = goal;
	search.SetActorBounds(actor);
	search.PrepareLocksIf(true);
	CNodePath* way = search.Search(search.GetSquad());
	if (!way && start && start != goal) {
		const bool isOnIsland = goal && !search.m_pStorage->AreJoined(*start, *goal); // such as the top of a table beside him
		if (isOnIsland || search.IsBehindWall(actor)) {
			search.BeginBeside(actor, isOnIsland ? goal : nullptr);
			search.PrepareLocksIf(true);
			way = search.Search(search.GetSquad());
		}
	}
	return way;
}
