// Criteria for the way from an actor's node to a known one. Unless stated otherwise, a link costs its length times its
// count of bad passes, and obstructions only make a link more expensive.
#pragma once

#include "game/ai/navigation/obstacles/other_vehicles.h"
#include "game/ai/navigation/search/path_search.h"

// The shortest way, whatever is in the way.
class TNodeMovement : public CGoalSearchBase {
public:
	f32 GetLeastFactor() const { return 1; }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const { return link.flags & m_wForbiddenLinks ? NO_WAY : link.length; }
};

// The same, but only up to a length.
class TPathLengthMovement : public TNodeMovement {
public:
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fLimit = 0; // bad passes count, too
};

// The usual way of an actor: no turning back, no places that others hold.
class TCommonMovement : public CGoalSearchBase {
public:
	f32 GetLeastFactor() const { return GetLeastBaseFactor(1); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;
};

// The same up to a length.
class TTravelingMovement : public TCommonMovement {
public:
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fMaxTravel = 0;
};

// To a position, rather without jumping and climbing.
class TPositionMovement : public CGoalSearchBase {
public:
	f32 GetLeastFactor() const { return std::clamp(m_fCoolLinkFactor, 0.0f, GetLeastBaseFactor(m_fOccupiedWeight)); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fCoolLinkFactor = 4;
	f32 m_fOccupiedWeight = 6;
};

// Prefers ways from cover to cover.
class TSkulkMovement : public CGoalSearchBase {
public:
	void UpdateCost(TNodeSearchState& state, const TNavNode& node, const TNavLink* link) const;
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;
};

// Leads straight to the goal: each link must be in a cone around the direction to it.
class TDirectAttackMovement : public CGoalSearchBase {
public:
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fConeCos = 0;
};

// Keeps away from a danger on the way to the goal.
class TDangerDistMovement : public CGoalSearchBase, public TDangerCurve {
public:
	f32 GetLeastFactor() const { return std::clamp(m_fNearWeight < 0 ? 0 : GetLeastDirectionFactor(), 0.0f, GetLeastBaseFactor(1)); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vDanger;
	f32 m_fNearRadius = 0; // within it links are dearer, up to the weight
	f32 m_fNearWeight = 5;
	f32 m_fMinDangerDist = 0; // no link ends nearer
};

// The same up to a length.
class TFleeToFriendMovement : public TDangerDistMovement {
public:
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fMaxTravel = std::numeric_limits<f32>::max();
};

// Comes to the goal from a wanted side.
class TContactAttackMovement : public CGoalSearchBase {
public:
	// Links may cost nothing, so the remaining cost can't be estimated.
	f32 Heuristic(const TNavNode& node) const { return 0; }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fApproachRadius = 0;
	QVec3 m_vApproachDir = {1, 0, 0};
};

// For flying creatures. Every link can be used.
class TFlyMovement : public CGoalSearchBase {
public:
	TFlyMovement() { m_pStorage = g_pFlyNodes; }
	f32 GetLeastFactor() const { return GetLeastBaseFactor(0); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;
};

// For a vehicle, which its own locks don't stop.
class TTankMoverMovement : public CGoalSearchBase {
public:
	f32 GetLeastFactor() const { return GetLeastBaseFactor(0); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	u16 m_wOwnerId = NO_ENTITY; // the vehicle
	COtherVehicles m_Parked;    // which it drives round, if there is room
};

// For a whole squad. Links that are too small can't be used.
class TMasterMovement : public CGoalSearchBase {
public:
	f32 GetLeastFactor() const { return 1; }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;
};

// Finds out whether an actor can get there at all. Obstacles are expensive, so that the way with the fewest of them is
// found.
class TActorMovement : public CGoalSearchBase {
public:
	f32 GetLeastFactor() const { return 1; }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;
};
