// Who belongs to a squad, and how its members stand to each other.
#include <cfloat>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/squads/tai_master.h"

void CTAIMaster::AddFriends(CActor* const* actors, i32 count, i32 party) {}
void CTAIMaster::ForgetActor(CActor* actor) {}
void CTAIMaster::SelectSeniorFriend() {}
bool CTAIMaster::CanMergeWith(CTAIMaster& other, f32 distance) { return false; }
bool CTAIMaster::Merge(CTAIMaster& other) { return false; }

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
	m_Friends[slot].m_nRequestedType = type;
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

// Who is closer to the node than the asker is there first when he heads for it.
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
