// The members of a squad, and their relations to one another.
#include <algorithm>
#include <cfloat>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_results.h"
#include "game/ai/brain/params/leader_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/must.h"

// --- Who comes and goes

void CTAIMaster::TakeFriend(CActor& actor) {
	const i32 slot = m_Friends.Take();
	if (slot == -1) {
		return;
	}
	actor.m_pMaster = this;
	actor.m_nParty = u32(m_nParty);
	actor.m_nMasterSlot = slot;
	m_Friends[slot].SetActor(&actor);
	InitRoleParamBlock(slot);
	m_dwMasterFlags |= MSF_REASSIGNROLES;
}

void CTAIMaster::AddFriends(CActor* const* actors, i32 count, i32 party) {
	m_nParty = party;
	m_nRequestedType = actors[0]->m_nMonsterType;
	for (i32 i = 0; i < std::min(count, MAX_SQUAD_FRIENDS); i++) {
		TakeFriend(*actors[i]);
	}
	TakeRequestedType();
	m_dwMasterFlags |= MSF_DECIDE;
	SelectSeniorFriend();
	SetBasePoint();
}

void CTAIMaster::ForgetActor(CActor* actor) {
	const i32 slot = actor->m_nMasterSlot;
	MUST(m_Friends.IsUsed(slot) && m_Friends[slot].m_pActor == actor);
	for (i32 criterion = 0; criterion < LEADER_CRITERIA; criterion++) {
		if (PicksFriend(criterion) && m_LeaderCaches[criterion].slot == slot) {
			m_LeaderCaches[criterion] = {};
		}
	}
	if (const i32 role = m_Friends[slot].m_nRole; role != -1) {
		m_dwRoleWords[role] |= ebrMemberRemoved;
		m_nRoleFriend[role] = -1;
	}
	for (i32 enemy : m_Enemies) {
		if (m_Enemies[enemy].m_nSeenBy == actor->m_nUID) {
			m_Enemies[enemy].m_nSeenBy = EntityUid::None;
		}
	}
	for (ETAIParam param : {param_CountOfFriend, param_PartyMembersInvolved, param_PartyMembersAroundEnemys, param_CountOfPartyMembers}) {
		ForgetParam(*this, param);
	}
	m_Friends.Release(slot);
	actor->DisconnectMaster();
	m_dwMasterFlags |= MSF_REFRESHSTATS;
	SelectSeniorFriend();
}

void CTAIMaster::SelectSeniorFriend() {
	m_nSeniorFriend = m_Friends.GetFirst();
	if (m_nSeniorFriend == -1) {
		return;
	}
	for (i32 slot : m_Friends) {
		if (m_Friends[slot].m_pActor->m_nBossPriority > m_Friends[m_nSeniorFriend].m_pActor->m_nBossPriority) {
			m_nSeniorFriend = slot;
		}
	}
	ForgetVariables();
	m_LeaderCaches[FRIENDS_LEADER_CRITERION] = {};
}

// --- Two squads become one

// -1 without a way that the other's senior friend can use.
static f32 MeasureWayBetween(CActor& from, CActor& to) {
	TNodeSearch<TMasterMovement> search;
	search.m_wOptions |= NSO_LENGTH_ONLY;
	search.m_wForbiddenLinks |= NLF_FAKE | NLF_COOL | NLF_JUMP;
	search.SetActorBounds(to);
	search.m_pStartNode = from.GetFrameNode();
	search.m_pGoalNode = to.GetFrameNode();
	search.Search(nullptr);
	return search.m_fResultLength;
}

bool CTAIMaster::CanMergeWith(CTAIMaster& other, f32 distance) {
	static constexpr f32 LEAST_LIMIT = 10;
	const f32 limit = std::max(ai_mastermergingdist.Float(), LEAST_LIMIT);
	const bool isParent = &other == GetParentMaster();
	const TTaggedArray<TAIMonsterType>& types = g_pAIManager->m_Brain.m_MonsterTypes;
	const i32 type = GetMonsterType();
	if ((!isParent && distance > limit) || type != other.GetMonsterType() || !types.Has(type) ||
	    m_Friends.GetCount() + other.m_Friends.GetCount() > types[type].squadSize) {
		return false;
	}
	const f32 way = MeasureWayBetween(*m_Friends[m_nSeniorFriend].m_pActor, *other.m_Friends[other.m_nSeniorFriend].m_pActor);
	return way >= 0 && (isParent || way < limit);
}

// The other one is released at its next update.
bool CTAIMaster::Merge(CTAIMaster& other) {
	static constexpr f32 RELIEF = 100, RELIEF_TIME = 20;
	if (m_Friends.GetCount() + other.m_Friends.GetCount() > MAX_SQUAD_FRIENDS) {
		return false;
	}
	for (i32 slot : other.m_Friends) {
		CActor& actor = *other.m_Friends[slot].m_pActor;
		actor.DisconnectMaster();
		TakeFriend(actor);
	}
	other.m_Friends.Reset();
	other.m_nSeniorFriend = -1;
	ShareEnemies(other);
	ForgetParam(*this, param_CountOfFriend);
	m_dwMasterFlags |= MSF_CHOOSEENEMIES | MSF_REFRESHSTATS | MSF_DECIDE;
	ChangeMorale(RELIEF, RELIEF_TIME);
	SelectSeniorFriend();
	return true;
}

void CTAIMaster::WakeFriends() {
	for (i32 slot : m_Friends) {
		CActor& actor = *m_Friends[slot].m_pActor;
		if (actor.m_nAIIndex == -1) {
			actor.AIC_WakeUp();
		}
	}
	m_dwMasterFlags &= ~(MSF_SLEEPOK | MSF_SLEEPFORCED);
	m_dwMasterFlags |= MSF_CHOOSEENEMIES | MSF_REFRESHSTATS | MSF_DECIDE;
}

// --- Who is who

i32 CTAIMaster::GetMonsterType() const {
	return m_nSeniorFriend == -1 ? -1 : m_Friends[m_nSeniorFriend].m_pActor->m_nMonsterType;
}

CActor* CTAIMaster::GetPrevFriendActor(i32 slot) const {
	if (m_Friends.GetCount() < 2 || !m_Friends.IsUsed(slot)) {
		return nullptr;
	}
	i32 previous = m_Friends.GetLast();
	for (i32 friendSlot : m_Friends) {
		if (friendSlot == slot) {
			break;
		}
		previous = friendSlot;
	}
	return m_Friends[previous].m_pActor;
}

CActor* CTAIMaster::GetNextFriendActor(i32 slot) const {
	if (m_Friends.GetCount() < 2 || !m_Friends.IsUsed(slot)) {
		return nullptr;
	}
	const i32 next = m_Friends.GetNext(slot);
	return m_Friends[next == -1 ? m_Friends.GetFirst() : next].m_pActor;
}

i32 CTAIMaster::FindFriendByUID(EntityUid uid) const {
	for (i32 slot : m_Friends) {
		if (m_Friends[slot].m_pActor->m_nUID == uid) {
			return slot;
		}
	}
	return -1;
}

void CTAIMaster::RequestFriendType(i32 slot, i32 type) {
	CTAIFriend& member = m_Friends[slot];
	if (member.m_nRequestedType != -1 && member.m_nRequestedType != type) {
		// Back to his type within one frame: he goes on with the squad's command, not with what a script has ordered in between.
		member.m_nIssuedCommand = -1;
		m_dwMasterFlags |= MSF_DECIDE;
	}
	member.m_nRequestedType = type;
	m_dwMasterFlags |= MSF_FRIENDTYPE;
}

// --- Distances

// Calls visit with the actor of each friend but the one in the slot.
template <class Visit>
static void ForOthers(const CTAIMaster& squad, i32 slot, Visit visit) {
	for (i32 other : squad.m_Friends) {
		if (other != slot) {
			visit(*squad.m_Friends[other].m_pActor);
		}
	}
}

f32 CTAIMaster::AvgDistToFriends(const QVec3& pos, i32 slot) const {
	f32 sum = 0;
	ForOthers(*this, slot, [&](const CActor& actor) { sum += Distance(pos, actor.origin); });
	return m_Friends.GetCount() < 2 ? 0 : sum / f32(m_Friends.GetCount() - 1);
}

f32 CTAIMaster::MaxDistToFriends(const QVec3& pos, i32 slot) const {
	f32 most = 0;
	ForOthers(*this, slot, [&](const CActor& actor) { most = std::max(most, Distance(pos, actor.origin)); });
	return m_Friends.GetCount() < 2 ? 0 : most;
}

f32 CTAIMaster::MinDistToFriends(const QVec3& pos, i32 slot) const {
	f32 least = FLT_MAX;
	ForOthers(*this, slot, [&](const CActor& actor) { least = std::min(least, Distance(pos, actor.origin)); });
	return m_Friends.GetCount() < 2 ? 0 : least;
}

bool CTAIMaster::CalcGCWithoutFriend(QVec3* center, i32 slot) const {
	if (m_Friends.GetCount() < 2) {
		return false;
	}
	QVec3 sum;
	ForOthers(*this, slot, [&](const CActor& actor) { sum += actor.origin; });
	*center = sum * (1.0f / f32(m_Friends.GetCount() - 1));
	return true;
}

// A friend who is closer to the node and heading for it will be there first.
static bool IsAtNode(CActor& actor, const TNavNode& node, const CActor& asker) {
	if (!actor.m_pRootBehavior) {
		return actor.GetNearestNodeCached() == &node;
	}
	const bool isCloser = VectorLengthSquared(actor.origin - node.pos) < VectorLengthSquared(asker.origin - node.pos);
	return actor.m_pRootBehavior->IsAtOrHeadingToNode(&node, isCloser);
}

i32 CTAIMaster::CountFriendsNearNode(i32 friendSlot, const TNavNode& node) const {
	static constexpr f32 CLOSE = 1000;
	const CActor& asker = *m_Friends[friendSlot].m_pActor;
	i32 count = 0;
	ForOthers(*this, friendSlot, [&](CActor& other) {
		const f32 limit = CLOSE + asker.m_fInnerRadius + other.m_fInnerRadius;
		count += IsAtNode(other, node, asker) && Distance(other.origin, asker.origin) < limit;
	});
	return count;
}
