// The search for ways through a navigation graph.
#pragma once

#include <concepts>

#include "game/ai/navigation/search/search_criterion.h"

class TNodeMovement;

// A criterion that can search, made for one search by whoever asks:
//
//     TNodeSearch<TNodeMovement> search;
//     search.m_pStartNode = ...; search.m_pGoalNode = ...;
//     if (CNodePath* path = search.Search(nullptr)) ...
//
// It is an A* search that opens closed nodes again when a better way to them turns up. It allocates nothing,
// apart from the path. All searches share the open list, so no criterion may start another one.
template <class TCriterion>
class TNodeSearch : public TCriterion {
public:
	// The way, to be given back with ReleasePath; null without one, and when the options ask for something
	// else. It counts among the owner's visits, who may be null. m_fResultLength says whether there is a way.
	CNodePath* Search(CTAIMaster* owner);
	// The same with a sorted open list, to compare the two.
	CNodePath* SearchSorted(CTAIMaster* owner) requires std::same_as<TCriterion, TNodeMovement>;

private:
	template <class TOpenList>
	TNavNode* FindGoal(TOpenList open);
};

// The way of an actor to a known node, which counts among his squad's visits. It may begin and end at locked nodes. What else
// the criterion shall know is set before.
template <class TCriterion>
CNodePath* SearchWay(TNodeSearch<TCriterion>& search, CActor& actor, TNavNode* start, TNavNode* goal) {
	search.m_pActor = &actor;
	search.m_pStartNode = start;
	search.m_pGoalNode = goal;
	search.SetActorBounds(actor);
	search.PrepareLocksIf(true);
	return search.Search(search.GetSquad());
}
