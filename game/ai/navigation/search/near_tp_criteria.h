// Criteria that look for cover from which an actor can face a threat. Usually only that node is needed (NSO_GOAL_ONLY).
// They never lead through doors.
#pragma once

#include "game/ai/navigation/search/path_search.h"

// Looks in a corridor between the actor and the threat.
class TNearTPMovement : public CNodeSearchBase {
public:
	// Looks for cover from the actor's enemy, round the actor and within the limits that he has for that, times the factor.
	void SetActor(CActor& actor, f32 reach = 1);
	void BeginSearch() override;
	bool IsGoal(const TNavNode& node) const;
	f32 GetLeastFactor() const { return 1; }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vThreat;
	f32 m_fKeepDist = 7000; // distance to the threat
	f32 m_fMaxTravel = 20000;
	f32 m_fMinTravel = 1000;
	u32 m_nTacticMask = ~0u;
	u32 m_nForbiddenTactics = 0;
	f32 m_fBackLimit = std::numeric_limits<f32>::max(); // how far behind the actor the corridor reaches
	f32 m_fHalfWidth = 10000;                           // half width of the corridor
	QVec3 m_vFrom;                                      // start of the corridor: the actor's position
	bool m_bNoGeometry = false;                         // neither corridor nor view of the threat matter
	bool m_bNearMissOk = false;                         // a view that ends near the threat is enough

protected:
	bool IsInCorridor(const TNavNode& node) const;
	// Whether the node is beyond the corner, within 45 degrees of the straight direction.
	bool IsBeyond(const TNavNode& node, const QVec3& corner) const;
	bool IsThreatInView(const TNavNode& node, const TNavTactic& tactic) const;
	// Above 0 when the threat is to the left of the tactic's direction.
	f32 GetThreatSide(const TNavNode& node, const TNavTactic& tactic) const;
	bool IsAllowed(const TNavTactic* tactic) const { return tactic && !(tactic->flags & m_nForbiddenTactics); }

	f32 m_fNearProj = 0; // projection of m_vNearPoint on the axis
	QVec3 m_vEyeOffset = {0, 1500, 0};

private:
	QVec3 m_vAxis = {1, 0, 0};
	f32 m_fMaxProj = 7000;
	QVec3 m_vCorner;
	QVec3 m_vNearPoint; // the corridor's end before the threat
};

// Looks in a cone round a direction.
class TDirectionNearTPMovement : public TNearTPMovement {
public:
	void BeginSearch() override;
	bool IsGoal(const TNavNode& node) const;
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fConeAngle = 0; // to each side, in degrees
	QVec3 m_vSearchDir;

private:
	f32 m_fConeCos = 1;
};

// Looks for cover away from a projectile.
class TFleeFromProjectileMovement : public TNearTPMovement {
public:
	bool IsGoal(const TNavNode& node);
	f32 GetLeastFactor() const { return GetLeastBaseFactor(0); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	f32 m_fSafeDistSq = 5000; // squared
	QVec3 m_vProjectile;

	// Covers found on the way, in case no goal is found.
	TNavNode* m_pLastCover = nullptr;
	TNavNode* m_pBestFar = nullptr; // the farthest node that is far enough
	f32 m_fBestDistSq = -1;
};
