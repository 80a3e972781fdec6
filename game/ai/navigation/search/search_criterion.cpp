#include "game/ai/navigation/search/search_criterion.h"

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_cvars.h"
#include "game/core/parties.h"
#include "game/entities/manager/entity_manager.h"

static f32 g_fUnpassableCost = 500;

void SetUnpassableCost(f32 cost) {
	g_fUnpassableCost = cost;
}

f32 GetUnpassableCost() {
	return g_fUnpassableCost;
}

// Half the diagonal of a square, as a share of its side.
static constexpr f32 HALF_DIAGONAL = 0.70710677f;

CTAIMaster* CNodeSearchBase::GetSquad() const {
	return m_pActor->GetMaster();
}

void CNodeSearchBase::SetActorBounds(CActor& actor) {
	if (!(actor.m_dwActorSettings & AIAP_ALLOWJUMP)) {
		m_wForbiddenLinks |= NLF_JUMP;
	}
	if (actor.m_dwActorSettings & AIAP_NOCLIMB) {
		m_wForbiddenLinks |= NLF_CLIMB;
	}
	if (ai_ignorepathsbounds || g_gamemode) {
		m_wOptions &= u16(~NSO_CHECK_SIZE);
		return;
	}
	const BBox& box = actor.AIR_CanDuck() ? actor.m_DuckedBox : actor.localBox;
	m_fActorHeight = box.max.y - box.min.y;
	m_fActorWidth = std::max(box.max.x - box.min.x, box.max.z - box.min.z);
	m_fActorRadius = m_fActorWidth * HALF_DIAGONAL;
	m_wOptions |= NSO_CHECK_SIZE;
}

void CNodeSearchBase::BeginBeside(CActor& actor, const TNavNode* joined) {
	if (TNavNode* node = m_pStorage->FindWayOut(actor.origin, actor, nullptr, joined)) {
		m_pStartNode = node;
	}
}

bool CNodeSearchBase::IsBehindWall(CActor& actor) const {
	return m_pStartNode && !m_pStorage->IsInStraightReach(actor, *m_pStartNode);
}

void CNodeSearchBase::PrepareLocksIf(bool wanted) {
	if (wanted) {
		PrepareLocks();
	}
}

void CNodeSearchBase::PrepareLocks() {
	if (m_pStartNode && GetState(*m_pStartNode).lockCount) {
		m_wOptions &= u16(~NSO_AVOID_LOCKED);
	}
}

void CGoalSearchBase::PrepareLocks() {
	CNodeSearchBase::PrepareLocks();
	if (m_pGoalNode && GetState(*m_pGoalNode).lockCount) {
		m_wOptions &= u16(~NSO_AVOID_LOCKED);
	}
}

bool CNodeSearchBase::IsDoorLocked(const TNavLink& link) {
	CEntity* door = g_pEM ? g_pEM->GetEntityAt(link.door) : nullptr;
	return door && door->IsLocked() && !(door->dwFlags & EF_NOT_COUNTED); // one that a script has hidden or deleted stops nobody
}

// Who has claimed or barred a node; null for one that is locked, whoever stands there.
static CEntity* GetOwner(const TNodeState& node) {
	return !node.lockCount && g_pEM ? g_pEM->GetEntityAt(node.owner) : nullptr;
}

bool CNodeSearchBase::IsCompanion(const CEntity* owner) const {
	return owner && m_pActor && CActor::ComesAlong(*owner, *m_pActor);
}

// Whether he has only just stopped; who climbs stands for less than 0 seconds.
static bool StandsInPassing(CEntity& soldier) {
	const f32 stoodFor = soldier.GetStillTime();
	return stoodFor >= 0 && stoodFor < ai_timewaitonstop_max.Float();
}

CNodeSearchBase::Bar CNodeSearchBase::FindBar(const TNodeState& node) const {
	CEntity* owner = GetOwner(node);
	if (node.lockCount || (owner && !(owner->m_dwType & (ET_ACTOR | ET_PLAYER)))) {
		return Bar::THING;
	}
	if (owner && owner->m_dwType == ET_ACTOR) {
		return StandsInPassing(*owner) || IsCompanion(owner) ? Bar::NONE : Bar::SOLDIER;
	}
	const bool isFriend = owner && m_pActor && !IsEnemyParty(i32(m_pActor->m_nParty), i32(owner->GetMonster()->m_nParty));
	return isFriend ? Bar::NONE : Bar::LATE;
}

f32 CNodeSearchBase::GetTurnBackCost(const TNavNode& from, const TNavLink& link, f32 weight) const {
	const i32 parent = GetSearchState(from.id).parent;
	if (parent == NO_NODE) {
		return 0;
	}
	const QVec3 ahead = GetTarget(link).pos - from.pos, back = GetNode(parent).pos - from.pos;
	return Dot(ahead, back) < 0 ? 0 : weight * CosineBetween(ahead, back) * GetBaseCost(link);
}

f32 CNodeSearchBase::GetLeastBaseFactor(f32 occupiedWeight) const {
	const bool mayBeCheaper = m_pActor && m_pActor->GetOccupiedNodeFactor() * occupiedWeight < 0;
	return mayBeCheaper ? 0 : std::clamp(g_fUnpassableCost, 0.0f, 1.0f);
}

// Who stands beside the way, perhaps behind a wall, leaves room there: his place occupies nodes up to several metres away. In a narrow lane
// whose nodes lie far apart he may be far from each, and yet in the way.
bool CNodeSearchBase::IsInTheWay(const TNavNode& from, const TNavLink& link) const {
	static constexpr f32 BESIDE = 700;
	static constexpr f32 ROOM = 1250; // for both of them, from the middle of the lane to its wall
	static constexpr f32 BODIES = 400;
	const TNavNode& to = GetTarget(link);
	const auto bars = [&](const TNavNode& node) {
		if (!IsOccupied(node)) {
			return false;
		}
		const CEntity* owner = g_pEM->GetEntityAt(GetState(node).owner);
		const QVec3 at = Horizontal(owner ? owner->origin : node.pos);
		if (Distance(at, Horizontal(node.pos)) < BESIDE) {
			return &node == &to;
		}
		const f32 aside = PointSegmentDistance(at, Horizontal(from.pos), Horizontal(to.pos));
		const bool keepsToLink = to.flags & NNF_ACCURATE; // he would walk through him, however wide the lane is
		return aside + f32(link.passableWidth) / 2 < ROOM || (keepsToLink && aside < BODIES);
	};
	return bars(to) || bars(from);
}

f32 CNodeSearchBase::GetOccupiedCost(const TNavNode& from, const TNavLink& link, f32 weight) const {
	const f32 factor = m_pActor ? m_pActor->GetOccupiedNodeFactor() : 0;
	return factor != 0 && IsInTheWay(from, link) ? factor * weight * GetBaseCost(link) : 0;
}

bool CNodeSearchBase::IsOccupied(const TNavNode& node) const {
	return m_pActor && m_pActor->AIR_IsNodeOccupied(node) && !IsCompanion(GetOwner(GetState(node)));
}

const TNavTactic* CNodeSearchBase::FindTactic(const TNavNode& node, u32 tacticMask) const {
	return node.GetTactic(m_pActor ? m_pActor->AIR_FindNodeTactic(node, nullptr, tacticMask) : FindFreeTactic(node, tacticMask));
}

void TDangerCurve::SetDangerCurve(f32 a, f32 b) {
	const f32 middle = (a + b) / (2 * a * b);
	m_fCurveA = middle - 1 / a;
	m_fCurveB = middle;
}

// The straight ways between the nodes back to the start.
static f32 MeasureWay(const CNodeStorage& storage, i32 node) {
	f32 length = 0;
	for (i32 parent; (parent = storage.searchStates[node].parent) != NO_NODE; node = parent) {
		length += Distance(storage.nodes[node].pos, storage.nodes[parent].pos);
	}
	return length;
}

// The node behind the start, or the start itself when the way ends there.
static i32 FindFirstStep(const CNodeStorage& storage, i32 start, i32 node) {
	while (node != start && storage.searchStates[node].parent != start) {
		node = storage.searchStates[node].parent;
	}
	return node;
}

CNodePath* CNodeSearchBase::MakeResult(CTAIMaster* owner, TNavNode* goal) {
	m_fResultLength = -1;
	if (!goal) {
		return nullptr;
	}
	if (m_wOptions & NSO_GOAL_ONLY) {
		m_fResultLength = 0;
		m_pStartNode = goal;
	} else if (m_wOptions & NSO_LENGTH_ONLY) {
		m_fResultLength = MeasureWay(*m_pStorage, goal->id);
		m_pStartNode = goal;
	} else if (m_wOptions & NSO_FIRST_STEP) {
		m_fResultLength = 0;
		m_pStartNode = &GetNode(FindFirstStep(*m_pStorage, m_pStartNode->id, goal->id));
	} else if (CNodePath* path = AllocPath()) {
		path->Build(goal->id, owner);
		m_fResultLength = path->m_fTotalLength;
		return path;
	}
	return nullptr;
}
