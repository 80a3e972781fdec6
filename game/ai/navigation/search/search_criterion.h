// The differences between path searches.
#pragma once

#include <limits>

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"

class CActor;
class CNodePath;
class CTAIMaster;

enum SearchOptions : u16 {
	NSO_LENGTH_ONLY = 0x1,  // how far it is, as straight ways between the nodes
	NSO_GOAL_ONLY = 0x2,    // which node is the goal
	NSO_CHECK_SIZE = 0x4,   // links that are too small for the actor count as obstructed
	NSO_AVOID_LOCKED = 0x8, // nodes with locks can't be entered
	NSO_FIRST_STEP = 0x10,  // which node comes after the start
	NSO_PATIENT = 0x20      // nodes at which somebody hasn't arrived in time don't count as obstructions: others were in his way
};

// The cost of a link that can't be used.
inline constexpr f32 NO_WAY = std::numeric_limits<f32>::infinity();

// The cost of one obstruction for each unit of a link's length.
void SetUnpassableCost(f32 cost);
f32 GetUnpassableCost();

// To find a way, make a TNodeSearch with a suitable criterion, set the start node and the criterion's other values, and run
// it. The criterion tells which links can be used and at what cost, which node ends the search, and an estimate for the
// rest of the way from a node.
//
// The search calls Heuristic, UpdateCost, IsGoal and TestLink without virtual functions: a derived criterion hides those of
// its base with functions of the same name.
class CNodeSearchBase {
public:
	// Closes links that the actor can't use. Links that are too small for him count as obstructed, except in a game of
	// several players.
	void SetActorBounds(CActor& actor);
	// For behaviours that start no others: climbing is one of its own.
	void ForbidClimbs() { m_wForbiddenLinks |= NLF_CLIMB; }
	// The actor's; null for an actor without one.
	CTAIMaster* GetSquad() const;
	void BeginBeside(CActor& actor, const TNavNode* joined = nullptr); // at a node that has a way to "joined"
	bool IsBehindWall(CActor& actor) const;                            // the start node
	// Lets a search that starts or ends at a locked node pass all locked nodes.
	void PrepareLocksIf(bool wanted);
	virtual void PrepareLocks();
	// Called before all others.
	virtual void BeginSearch() {}

	bool IsComplete() const { return m_pStorage && m_pStartNode; }
	// How far it seems to be from there to the goal.
	f32 Heuristic(const TNavNode& node) const { return 0; }
	// Sets the node's priority when a better way to it is known. The start has no link.
	void UpdateCost(TNodeSearchState& state, const TNavNode& node, const TNavLink* link) const {
		KeepTravelled(state, link);
		state.f = state.g + state.h;
	}
	// Every usable link costs at least this factor times its length. The higher the factor, the fewer links have to be
	// tested.
	f32 GetLeastFactor() const { return 0; }
	// The cost of a link, or NO_WAY.
	f32 TestLink(const TNavNode& from, const TNavLink& link) const {
		return CostUnlessBlocked(link, [&] { return GetBaseCost(link); });
	}

	u16 m_wOptions = NSO_AVOID_LOCKED;
	u16 m_wForbiddenLinks = NLF_FAKE;
	f32 m_fActorHeight = 0;
	f32 m_fActorWidth = 0;
	f32 m_fActorRadius = 0;
	CNodeStorage* m_pStorage = g_pGroundNodes;
	CActor* m_pActor = nullptr;       // the actor who wants to go there
	TNavNode* m_pStartNode = nullptr; // afterwards the node that was asked for, when no path was
	f32 m_fResultLength = -1;         // below 0 when nothing was found

protected:
	// The result that the options ask for, after the search has ended at that node. Null means that it has found none.
	CNodePath* MakeResult(CTAIMaster* owner, TNavNode* goal);

	TNodeSearchState& GetSearchState(i32 node) const { return m_pStorage->searchStates[node]; }
	TNavNode& GetNode(i32 node) const { return m_pStorage->nodes[node]; }
	const TNavNode& GetTarget(const TNavLink& link) const { return m_pStorage->nodes[link.target]; }
	const TNodeState& GetState(const TNavNode& node) const { return m_pStorage->states[node.id]; }
	f32 GetTravelled(const TNavNode& node) const { return GetSearchState(node.id).travelled; }
	void KeepTravelled(TNodeSearchState& state, const TNavLink* link) const {
		state.travelled = link ? GetSearchState(state.parent).travelled + link->length : 0;
	}

	// --- Whether a link can be used ---
	// Closed by a locked node or door, or by the kind of the link.
	bool IsClosed(const TNavLink& link) const {
		return ((m_wOptions & NSO_AVOID_LOCKED) && m_pStorage->states[link.target].lockCount) || (link.flags & m_wForbiddenLinks) ||
		       ((link.flags & NLF_DOOR) && IsDoorLocked(link));
	}
	static bool IsDoorLocked(const TNavLink& link);
	bool IsLinkTooSmall(const TNavLink& link) const {
		return (m_wOptions & NSO_CHECK_SIZE) && (link.passableHeight < m_fActorHeight || link.passableWidth < m_fActorWidth);
	}
	bool IsNodeTooSmall(const TNavNode& node) const {
		return (m_wOptions & NSO_CHECK_SIZE) && (node.height < m_fActorHeight || node.radius < m_fActorRadius);
	}
	// What bars a node to the actor.
	enum class Bar {
		NONE, // also where a companion stands, somebody who soon goes on, or a friendly player: where there is no room, he goes through him
		SOLDIER, // makes way, or the actor squeezes past him
		LATE,    // nobody known: somebody hasn't arrived there in time. Also an enemy player
		THING    // also a lock
	};
	Bar GetBar(const TNodeState& node) const { return node.flags & NSF_UNPASSABLE ? FindBar(node) : Bar::NONE; }
	bool IsObstructed(const TNodeState& node) const {
		const Bar bar = GetBar(node);
		return bar == Bar::THING || (bar == Bar::LATE && !(m_wOptions & NSO_PATIENT));
	}
	i32 CountObstructions(const TNavLink& link) const {
		const bool measured = (m_wOptions & NSO_CHECK_SIZE) && !(link.flags & NLF_COOL);
		return bool(link.flags & NLF_LOCKED) + IsObstructed(m_pStorage->states[link.target]) +
		       (measured ? IsLinkTooSmall(link) + IsNodeTooSmall(GetTarget(link)) : 0);
	}
	// Obstructions close no link: they make it expensive, so that they are passed when there is no way round. For people he only makes a
	// short detour.
	template <class Cost>
	f32 CostUnlessBlocked(const TNavLink& link, Cost ownCost) const {
		if (IsClosed(link)) {
			return NO_WAY;
		}
		const i32 obstructions = CountObstructions(link);
		return obstructions ? f32(obstructions) * link.length * GetUnpassableCost() : ownCost() + GetWaitingCost(link);
	}

	// --- The cost of a link ---
	// The minimum factor when links cost their base cost or that of their obstructions, and more when somebody else
	// occupies the node.
	f32 GetLeastBaseFactor(f32 occupiedWeight) const;
	static f32 GetBaseCost(const TNavLink& link) { return f32(link.badCount) * link.length; }
	// For people who stand there.
	f32 GetWaitingCost(const TNavLink& link) const {
		static constexpr f32 WAITING = 20;
		return GetBar(m_pStorage->states[link.target]) != Bar::NONE ? WAITING * GetBaseCost(link) : 0;
	}
	// For turning back towards where the way came from.
	f32 GetTurnBackCost(const TNavNode& from, const TNavLink& link, f32 weight) const;
	// The cost when somebody else is in the way.
	f32 GetOccupiedCost(const TNavNode& from, const TNavLink& link, f32 weight) const;
	bool IsInTheWay(const TNavNode& from, const TNavLink& link) const;

	// --- The actor's view of a node. Without an actor the node is free, and so are its tactics ---
	bool IsOccupied(const TNavNode& node) const;
	const TNavTactic* FindTactic(const TNavNode& node, u32 tacticMask) const;

private:
	Bar FindBar(const TNodeState& node) const;
	// A follower of the actor, or of his leader: they go the same way, and needn't take another because of each other.
	bool IsCompanion(const CEntity* owner) const;
};

// The largest difference of a coordinate.
inline f32 ChebyshevDistance(const QVec3& a, const QVec3& b) {
	return std::max({std::fabs(a.x - b.x), std::fabs(a.y - b.y), std::fabs(a.z - b.z)});
}

// Searches for the way to a known node.
class CGoalSearchBase : public CNodeSearchBase {
public:
	void PrepareLocks() override;

	bool IsComplete() const { return CNodeSearchBase::IsComplete() && m_pGoalNode && m_pStorage->AreJoined(*m_pStartNode, *m_pGoalNode); }
	f32 Heuristic(const TNavNode& node) const { return ChebyshevDistance(node.pos, m_pGoalNode->pos); }
	bool IsGoal(const TNavNode& node) const { return &node == m_pGoalNode; }

	TNavNode* m_pGoalNode = nullptr;
};

// Makes links dearer or cheaper by their direction: the factor is a for a link against the reference
// direction, b for one along it, and its reciprocal is linear in the cosine between them.
struct TDangerCurve {
	f32 m_fCurveA = 1;
	f32 m_fCurveB = 1;

	void SetDangerCurve(f32 a, f32 b);
	f32 GetDirectionFactor(f32 cosine) const { return 1 / (m_fCurveA * cosine + m_fCurveB); }
	f32 GetLeastDirectionFactor() const { return std::min(GetDirectionFactor(-1), GetDirectionFactor(1)); }
};
