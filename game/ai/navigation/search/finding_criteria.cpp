#include "game/ai/navigation/search/finding_criteria.h"

#include "engine/math/angles.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/path_search_loop.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/weapons/shots/weapon_traces.h"

static constexpr f32 TURN_BACK_WEIGHT = 5;

// --- Cover

void TSaferMovement::SetDangerCurve(f32 a, f32 b) {
	TDangerCurve::SetDangerCurve(a, b);
	m_vDir = Normalized(m_vTarget - m_pStartNode->pos);
	if (m_bUseTacticDir) {
		m_vTacticDir = Normalized(m_vTacticDir);
	}
}

f32 TSaferMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (GetTravelled(from) > m_fMaxTravel) {
		return NO_WAY;
	}
	return CostUnlessBlocked(link, [&] {
		const QVec3& to = GetTarget(link).pos;
		return GetBaseCost(link) * GetDirectionFactor(CosineBetween(to - m_vTarget, to - from.pos));
	});
}

bool TSaferMovement::IsGoal(const TNavNode& node) const {
	return GetTravelled(node) >= m_fMinTravel && IsFreeOnWay(node) && IsCover(node);
}

bool TSaferMovement::MayFindGoal() const {
	for (i32 i = 0; i < m_pStorage->nodeCount; i++) {
		const TNavNode& node = m_pStorage->nodes[i];
		if ((node.flags & NNF_COVER) && IsFreeOnWay(node) && IsCover(node)) {
			return true;
		}
	}
	return false;
}

// To the target.
bool TSaferMovement::IsFreeOnWay(const TNavNode& node) const {
	return !IsOccupied(node) && Dot(node.pos - m_pStartNode->pos, m_vDir) >= m_fMinProjection &&
	       Distance(node.pos, m_vTarget) < m_fFarthest;
}

bool TSaferMovement::IsCover(const TNavNode& node) const {
	const TNavTactic* tactic =
		m_bUseTacticDir ? node.GetTactic(FindFreeTacticToward(node, m_vTacticDir, m_nTacticMask)) : FindTactic(node, m_nTacticMask);
	return tactic && !(tactic->flags & m_nForbiddenTactics) && !(GetState(node).flags & NSF_NO_GOAL);
}

void TWalkToTPMovement::SetDangerCurve(f32 a, f32 b) {
	TDangerCurve::SetDangerCurve(a, b);
	m_vDir = Normalized(m_pStartNode->pos - m_vTarget);
}

f32 TWalkToTPMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (GetTravelled(from) > m_fMaxTravel) {
		return NO_WAY;
	}
	return CostUnlessBlocked(
		link, [&] { return GetBaseCost(link) * GetDirectionFactor(CosineBetween(from.pos - m_vTarget, GetTarget(link).pos - from.pos)); });
}

bool TWalkToTPMovement::IsGoal(const TNavNode& node) const {
	return GetTravelled(node) >= m_fMinTravel && !IsOccupied(node) && Dot(node.pos - m_pStartNode->pos, m_vDir) >= m_fMinProjection &&
	       FindTactic(node, m_nTacticMask);
}

// --- Away, and in search of somebody

bool TAwayMovement::IsGoal(const TNavNode& node) const {
	return CTravelSearchBase::IsGoal(node) && Distance(node.pos, m_vDanger) >= m_fMinGoalDist;
}

f32 TAwayMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (Distance(GetTarget(link).pos, m_vDanger) < m_fMinDangerDist) {
		return NO_WAY;
	}
	return CostUnlessBlocked(link, [&] { return GetBaseCost(link) + GetTurnBackCost(from, link, TURN_BACK_WEIGHT); });
}

f32 TFindEnemyMovement::Heuristic(const TNavNode& node) const {
	static constexpr f32 FORGET_TIME = 30, COST_PER_SECOND = 4000, OWN_FACTOR = 3;
	f32 distance = Distance(node.pos, m_vEnemy);
	if (m_pActor) {
		const TNodeState& state = GetState(node);
		const f32 passed = g_fAITime - state.until;
		if (passed < FORGET_TIME) {
			distance += COST_PER_SECOND * (FORGET_TIME - passed);
		}
		if (state.owner == m_pActor->dwNumber) {
			distance *= OWN_FACTOR;
		}
	}
	return distance < m_fMinEstimate ? 1 : std::ceil(distance);
}

void TFindEnemyMovement::UpdateCost(TNodeSearchState& state, const TNavNode& node, const TNavLink* link) const {
	KeepTravelled(state, link);
	state.f = state.g + 5 * state.h;
}

f32 TFindEnemyMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	const CTAIMaster* squad = m_pActor ? m_pActor->m_pMaster : nullptr;
	if (squad && squad->CountFriendsNearNode(m_pActor->m_nMasterSlot, GetTarget(link)) > 0) {
		return NO_WAY;
	}
	return CostUnlessBlocked(
		link, [&] { return GetBaseCost(link) + GetTurnBackCost(from, link, TURN_BACK_WEIGHT) + GetOccupiedCost(from, link, 6); });
}

// The reference direction counts with its length.
static f32 CosineAlong(const QVec3& way, const QVec3& direction) {
	return std::clamp(Dot(Normalized(way), direction), -1.0f, 1.0f);
}

f32 TFindEnemyAwayMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return CostUnlessBlocked(
		link, [&] { return GetBaseCost(link) * GetDirectionFactor(CosineAlong(GetTarget(link).pos - from.pos, m_vAwayDir)); });
}

f32 TWithdrawalMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	const QVec3& to = GetTarget(link).pos;
	const f32 away = CosineBetween(from.pos - m_vDanger, to - from.pos);
	if (Distance(to, m_vDanger) < m_fMinDangerDist || away < m_fCosMin || away > m_fCosMax) {
		return NO_WAY;
	}
	return CostUnlessBlocked(link, [&] { return GetBaseCost(link) * GetDirectionFactor(CosineAlong(to - from.pos, m_vAwayDir)); });
}

// --- Shooting while moving

f32 TStrafeMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return CostUnlessBlocked(link, [&] {
		const QVec3& to = GetTarget(link).pos;
		if ((!m_bRoam && Distance(to, m_pStartNode->pos) > m_fStrafeRadius) || (m_pFight && !m_pFight->MayFightAt(to))) {
			return NO_WAY;
		}
		const f32 farther = Distance(to, m_vTarget) - m_fWantedDist;
		const f32 range = farther < 0 ? m_fUnderRange : m_fOverRange;
		const f32 off = std::fabs(farther);
		if (off > range) {
			return NO_WAY;
		}
		return (range > 0 ? off / range : 0) * GetBaseCost(link) + GetOccupiedCost(from, link, 5);
	});
}

bool TStrafeMovement::IsGoal(const TNavNode& node) const {
	if ((node.flags & m_nForbiddenNodes) || (m_bRoam ? GetTravelled(node) < m_fStrafeRadius : &node == m_pStartNode)) {
		return false;
	}
	return !m_bFireCheck || CanFireFrom(node);
}

bool TStrafeMovement::IsLineFree(const CActor* actor, const QVec3& from, const QVec3& to) {
	static constexpr u32 IN_THE_WAY = ET_DOOR | ET_DOOREX | ET_CUSTOM;
	TraceResult hit{};
	WeaponTraceLineA(hit, actor, ~IN_THE_WAY, from, to, {});
	return !hit.startSolid && hit.fraction == 1;
}

bool TStrafeMovement::CanFireFrom(const TNavNode& node) const {
	static constexpr f32 SEEN = 0.9f;
	const QVec3 gun = node.pos + m_vTraceOffset;
	const TraceResult trace = NavTrace(gun, m_vTraceEnd, {m_vTraceMins, m_vTraceMaxs}, SHOT_MASK);
	if (trace.startSolid || trace.fraction < SEEN || (m_bExactLine && !IsLineFree(m_pActor, gun, m_vTraceEnd))) {
		return false;
	}
	const CAttackBrain* brain = m_pActor ? m_pActor->m_pAttackBrain : nullptr;
	if (!brain || !(brain->m_dwFlags & ABF_AIM_VALID)) {
		return true; // he doesn't see yet whom to aim at
	}
	QVec3 eyes;
	m_pActor->GetCenterOffset(eyes);
	const f32 elevation = VectorPitch(brain->m_vAimPoint - (node.pos + eyes));
	return elevation <= m_pActor->m_fYawRotateLimit[0] && elevation >= -m_pActor->m_fYawRotateLimit[1];
}

template class TNodeSearch<TSaferMovement>;
template class TNodeSearch<TWalkToTPMovement>;
template class TNodeSearch<TAwayMovement>;
template class TNodeSearch<TFindEnemyMovement>;
template class TNodeSearch<TFindEnemyAwayMovement>;
template class TNodeSearch<TWithdrawalMovement>;
template class TNodeSearch<TStrafeMovement>;
