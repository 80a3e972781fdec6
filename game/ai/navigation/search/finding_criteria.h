// Criteria that search around the start for a certain kind of node. Usually only that node is needed (NSO_GOAL_ONLY).
#pragma once

#include "game/ai/navigation/search/path_search.h"

class CBehavior;

// A node with free cover on the way from the start, which is near the danger, towards the target point.
class TSaferMovement : public CNodeSearchBase, public TDangerCurve {
public:
	// Needs the start node, the target and the tactic direction.
	void SetDangerCurve(f32 a, f32 b);
	f32 Heuristic(const TNavNode& node) const { return ChebyshevDistance(node.pos, m_vTarget); }
	bool IsGoal(const TNavNode& node) const;
	// Whether any node of the graph could be the goal, if there is a way to it: a search without one crosses the whole graph.
	bool MayFindGoal() const;
	f32 GetLeastFactor() const { return std::clamp(GetLeastDirectionFactor(), 0.0f, GetLeastBaseFactor(0)); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vDir; // from the start to the target
	QVec3 m_vTarget;
	u32 m_nTacticMask = ~0u;
	u32 m_nForbiddenTactics = 0;
	f32 m_fMinTravel = 1000;
	f32 m_fMinProjection = 1000; // minimum length of the way to the goal, projected on m_vDir
	f32 m_fMaxTravel = 20000;
	QVec3 m_vTacticDir;
	bool m_bUseTacticDir = false;                      // the tactic must face m_vTacticDir, rather than the squad's enemies
	f32 m_fFarthest = std::numeric_limits<f32>::max(); // from the target to the goal

	bool IsCover(const TNavNode& node) const;

private:
	bool IsFreeOnWay(const TNavNode& node) const;
};

// A node with a tactic away from the target point.
class TWalkToTPMovement : public CNodeSearchBase, public TDangerCurve {
public:
	// Needs the start node and the target.
	void SetDangerCurve(f32 a, f32 b);
	bool IsGoal(const TNavNode& node) const;
	f32 GetLeastFactor() const { return std::clamp(GetLeastDirectionFactor(), 0.0f, GetLeastBaseFactor(0)); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vDir; // from the target to the start
	QVec3 m_vTarget;
	u32 m_nTacticMask = ~0u;
	f32 m_fMinTravel = 1000;
	f32 m_fMinProjection = 1000;
	f32 m_fMaxTravel = 20000;
};

// The first node after a length of way on which one can stand.
class CTravelSearchBase : public CNodeSearchBase {
public:
	explicit CTravelSearchBase(f32 wantedTravel) : m_fWantedTravel(wantedTravel) {}
	bool IsGoal(const TNavNode& node) const { return !(node.flags & m_nForbiddenNodes) && GetTravelled(node) >= m_fWantedTravel; }

	f32 m_fWantedTravel;
	u32 m_nForbiddenNodes = NNF_NOSTOP;
};

// Away, and never near the danger.
class TAwayMovement : public CTravelSearchBase, public TDangerCurve {
public:
	TAwayMovement() : CTravelSearchBase(10000) {}
	bool IsGoal(const TNavNode& node) const;
	f32 GetLeastFactor() const { return GetLeastBaseFactor(0); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vDanger;
	f32 m_fMinDangerDist = 0; // of every node on the way
	f32 m_fMinGoalDist = 0;   // of the goal
};

// Towards a lost enemy, where the squad hasn't looked lately.
class TFindEnemyMovement : public CTravelSearchBase {
public:
	TFindEnemyMovement() : CTravelSearchBase(20000) {}
	f32 Heuristic(const TNavNode& node) const;
	void UpdateCost(TNodeSearchState& state, const TNavNode& node, const TNavLink* link) const;
	f32 GetLeastFactor() const { return GetLeastBaseFactor(1); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vEnemy;
	f32 m_fMinEstimate = 5000; // nearer than that all nodes are alike
};

// Along a direction.
class TFindEnemyAwayMovement : public CTravelSearchBase, public TDangerCurve {
public:
	TFindEnemyAwayMovement() : CTravelSearchBase(10000) {}
	f32 GetLeastFactor() const { return std::clamp(GetLeastDirectionFactor(), 0.0f, GetLeastBaseFactor(0)); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vAwayDir;
};

// Along a direction, and only on links that lead away from the danger.
class TWithdrawalMovement : public CTravelSearchBase, public TDangerCurve {
public:
	TWithdrawalMovement() : CTravelSearchBase(10000) {}
	f32 GetLeastFactor() const { return std::clamp(GetLeastDirectionFactor(), 0.0f, GetLeastBaseFactor(0)); }
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;

	QVec3 m_vDanger;
	QVec3 m_vAwayDir;
	f32 m_fCosMin = 0;
	f32 m_fCosMax = 1;
	f32 m_fMinDangerDist = 0;
};

// Another node at the wanted distance from the target, to shoot from.
class TStrafeMovement : public CNodeSearchBase {
public:
	bool IsGoal(const TNavNode& node) const;
	f32 TestLink(const TNavNode& from, const TNavLink& link) const;
	// Whether the line ends at no wall, not even right before its end, and at no closed door.
	static bool IsLineFree(const CActor* actor, const QVec3& from, const QVec3& to);

	QVec3 m_vTarget;
	f32 m_fStrafeRadius = 5000;
	f32 m_fWantedDist = 10000;
	f32 m_fOverRange = 3000; // how much farther and nearer than wanted the way may lead
	f32 m_fUnderRange = 3000;
	u32 m_nForbiddenNodes = NNF_NOSTOP;
	const CBehavior* m_pFight = nullptr; // refuses places; or null
	bool m_bRoam = true;       // the goal is at least the length of the radius away; otherwise any other node within the radius will do
	bool m_bFireCheck = false; // the actor must be able to aim from there, and hit m_vTraceEnd
	bool m_bExactLine = false; // the whole line must be free
	QVec3 m_vTraceMins;
	QVec3 m_vTraceMaxs;
	QVec3 m_vTraceOffset;
	QVec3 m_vTraceEnd;

private:
	bool CanFireFrom(const TNavNode& node) const;
};
