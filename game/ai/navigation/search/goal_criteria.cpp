#include "game/ai/navigation/search/goal_criteria.h"

#include "game/ai/actor/actor.h"
#include "game/ai/navigation/search/path_search_loop.h"

static constexpr f32 TURN_BACK_WEIGHT = 5;
static constexpr f32 OCCUPIED_WEIGHT = 5;

// --- Shortest ways

// A list sorted by f. Nodes that get a better way keep their place.
struct TSortedOpenList {
	u32 head = 1;
	u32 end = 1;

	bool IsEmpty() const { return head == end; }
	i32 GetTop() const { return g_OpenList[head].GetId(); }
	void Pop() { g_OpenPlaces[g_OpenList[head++].GetId() + 1] = 0; }
	void Put(TOpenNode node, u32 place) {
		if (place) {
			g_OpenList[place] = node;
			return;
		}
		if (end == OPEN_LIST_SIZE) {
			// All open nodes always fit in, because the places of taken nodes are reused.
			const u32 count = end - std::exchange(head, 1);
			end = 1 + count;
			for (u32 i = 1; i < end; i++) {
				OpenListPut(i, g_OpenList[i + OPEN_LIST_SIZE - end]);
			}
		}
		for (place = end++; place > head && node < g_OpenList[place - 1]; place--) {
			OpenListPut(place, g_OpenList[place - 1]);
		}
		OpenListPut(place, node);
	}
};

template <class TCriterion>
CNodePath* TNodeSearch<TCriterion>::SearchSorted(CTAIMaster* owner) requires std::same_as<TCriterion, TNodeMovement> {
	return this->MakeResult(owner, FindGoal(TSortedOpenList()));
}

f32 TPathLengthMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	const bool isLocked = (link.flags & NLF_DOOR) && IsDoorLocked(link);
	return !isLocked && GetTravelled(from) + GetBaseCost(link) <= m_fLimit ? TNodeMovement::TestLink(from, link) : NO_WAY;
}

// --- Ways of actors

f32 TCommonMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return CostUnlessBlocked(link, [&] {
		return GetBaseCost(link) + GetTurnBackCost(from, link, TURN_BACK_WEIGHT) + GetOccupiedCost(from, link, OCCUPIED_WEIGHT);
	});
}

f32 TTravelingMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return GetBaseCost(link) + GetTravelled(from) > m_fMaxTravel ? NO_WAY : TCommonMovement::TestLink(from, link);
}

f32 TPositionMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return CostUnlessBlocked(link, [&] {
		const f32 factor = link.flags & NLF_COOL ? m_fCoolLinkFactor : 1;
		return factor * GetBaseCost(link) + GetOccupiedCost(from, link, m_fOccupiedWeight);
	});
}

// This search doesn't store the length of the way, but how much cover there was on it.
void TSkulkMovement::UpdateCost(TNodeSearchState& state, const TNavNode& node, const TNavLink* link) const {
	state.f = state.g + state.h;
	state.travelled = link ? GetSearchState(state.parent).travelled : 0;
	if (FindTactic(node, NTF_SAFERS)) {
		state.travelled += 10;
	} else if (node.flags & NNF_COVER) {
		state.f *= 0.8f;
	}
}

f32 TSkulkMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return CostUnlessBlocked(link, [&] {
		const f32 base = GetBaseCost(link);
		const f32 cost = (base > 10000 ? base * 2 : base) * 10 / (GetTravelled(from) + 1);
		return cost * (GetTarget(link).flags & NNF_COVER ? 0.8f : 2.0f);
	});
}

f32 TDirectAttackMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	const f32 ahead = CosineBetween(GetTarget(link).pos - from.pos, m_pGoalNode->pos - from.pos);
	if (ahead < m_fConeCos) {
		return NO_WAY;
	}
	return CostUnlessBlocked(link, [&] {
		const f32 aside = m_fConeCos == 1 ? 0 : 20 * (1 - ahead) / (1 - m_fConeCos);
		return aside * GetBaseCost(link) + GetOccupiedCost(from, link, OCCUPIED_WEIGHT);
	});
}

f32 TDangerDistMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	const QVec3& to = GetTarget(link).pos;
	const f32 distance = Distance(to, m_vDanger);
	if (distance < m_fMinDangerDist) {
		return NO_WAY;
	}
	return CostUnlessBlocked(link, [&] {
		f32 factor = GetDirectionFactor(CosineBetween(from.pos - m_vDanger, to - from.pos));
		if (m_fNearRadius > 0 && distance <= m_fNearRadius) {
			factor += m_fNearWeight * (1 - distance / m_fNearRadius);
		}
		return factor * GetBaseCost(link) + GetTurnBackCost(from, link, TURN_BACK_WEIGHT) + GetOccupiedCost(from, link, OCCUPIED_WEIGHT);
	});
}

f32 TFleeToFriendMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return GetBaseCost(link) + GetTravelled(from) > m_fMaxTravel ? NO_WAY : TDangerDistMovement::TestLink(from, link);
}

f32 TContactAttackMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	static constexpr f32 FULL_WEIGHT_DISTANCE = 6000;
	return CostUnlessBlocked(link, [&] {
		const QVec3& to = GetTarget(link).pos;
		const f32 distance = Distance(to, m_pGoalNode->pos);
		f32 factor = 1;
		if (distance < m_fApproachRadius) {
			const f32 weight = distance >= FULL_WEIGHT_DISTANCE ? 1 - distance / m_fApproachRadius : 1;
			factor = 10 * weight * (1 - std::clamp(Dot(Normalized(to - from.pos), m_vApproachDir), -1.0f, 1.0f));
		}
		return factor * GetBaseCost(link) + GetOccupiedCost(from, link, 3);
	});
}

// --- Ways of fliers, vehicles and squads

f32 TFlyMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (!(link.flags & NLF_LOCKED)) {
		return GetBaseCost(link);
	}
	return link.target == m_pGoalNode->id ? link.length : link.length * GetUnpassableCost();
}

// To how many narrow links the vehicles beside that way are equal.
static i32 CountParked(const COtherVehicles& parked, const QVec3& from, const QVec3& to) {
	static constexpr i32 SCRAPES = 4, BLOCKED = 16;
	if (!parked.FindOnWay(from, to, COtherVehicles::AMPLE)) {
		return 0;
	}
	if (!parked.FindOnWay(from, to, COtherVehicles::ENOUGH)) {
		return 1;
	}
	return parked.FindOnWay(from, to, COtherVehicles::SCRAPES) ? BLOCKED : SCRAPES;
}

f32 TTankMoverMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (IsClosed(link)) {
		return NO_WAY;
	}
	const TNavNode& target = GetTarget(link);
	const bool isOwnLock = m_wOwnerId != NO_ENTITY && GetState(from).owner == m_wOwnerId && link.lockCount <= 1;
	i32 obstructions = IsLinkTooSmall(link) + IsNodeTooSmall(target) + CountParked(m_Parked, from.pos, target.pos);
	if (!isOwnLock) {
		obstructions += bool(link.flags & NLF_LOCKED) + bool(GetState(target).flags & NSF_UNPASSABLE);
	}
	return obstructions ? f32(obstructions) * link.length * GetUnpassableCost() * 10 : GetBaseCost(link);
}

f32 TMasterMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	return IsClosed(link) || IsLinkTooSmall(link) || IsNodeTooSmall(GetTarget(link)) ? NO_WAY : link.length;
}

f32 TActorMovement::TestLink(const TNavNode& from, const TNavLink& link) const {
	if (IsClosed(link)) {
		return NO_WAY;
	}
	const bool isCool = link.flags & NLF_COOL;
	const bool canJump = !m_pActor || (m_pActor->m_dwActorSettings & AIAP_ALLOWJUMP);
	const f32 factor = !isCool && (IsLinkTooSmall(link) || IsNodeTooSmall(GetTarget(link))) ? 300
	                   : link.flags & (NLF_FAKE | NLF_LOCKED)                               ? 500
	                   : (link.flags & NLF_JUMP) && !canJump                                ? 100
	                   : isCool                                                             ? 5
	                                                                                        : 1;
	return factor * link.length;
}

template class TNodeSearch<TNodeMovement>;
template class TNodeSearch<TPathLengthMovement>;
template class TNodeSearch<TCommonMovement>;
template class TNodeSearch<TTravelingMovement>;
template class TNodeSearch<TPositionMovement>;
template class TNodeSearch<TSkulkMovement>;
template class TNodeSearch<TDirectAttackMovement>;
template class TNodeSearch<TDangerDistMovement>;
template class TNodeSearch<TFleeToFriendMovement>;
template class TNodeSearch<TContactAttackMovement>;
template class TNodeSearch<TFlyMovement>;
template class TNodeSearch<TTankMoverMovement>;
template class TNodeSearch<TMasterMovement>;
template class TNodeSearch<TActorMovement>;
