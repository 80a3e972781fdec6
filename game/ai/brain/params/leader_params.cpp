// Facts about the friend or enemy that a criterion selects. The argument is the criterion, to which a second number can be
// added: criterion + 25 x number.
#include <algorithm>

#include "game/ai/actor/actor.h"
#include "game/ai/brain/params/leader_criteria.h"
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/squad_surroundings.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/core/ai_timer.h"

static i32 GetSecondNumber(u32 argument) {
	return i32(argument) / LEADER_CRITERIA;
}

// Without a selected one there is nothing to measure. For a criterion of the other side, only the slot is used.
template <class Measure>
static f32 OfFriend(CTAIMaster& master, u32 argument, Measure measure) {
	const i32 leader = GetLeader(master, i32(argument) % LEADER_CRITERIA);
	return master.m_Friends.IsUsed(leader) ? MeasureSlot(master.m_Friends, leader, measure) : 0;
}
template <class Measure>
static f32 OfEnemy(CTAIMaster& master, u32 argument, Measure measure) {
	const i32 leader = GetLeader(master, i32(argument) % LEADER_CRITERIA);
	return master.m_Enemies.IsUsed(leader) ? MeasureSlot(master.m_Enemies, leader, measure) : 0;
}

namespace TAIParams {
// --- The current enemy and a leader ---

f32 EnemyIsLeader(CTAIMaster& master, u32 criterion) {
	return GetLeader(master, i32(criterion)) == master.m_nCurrentEnemy ? 100 : 0;
}

f32 EnemyFVisFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [&](const CTAIFriend& leader) { return leader.m_FVis[master.m_nCurrentEnemy].value; });
}
f32 EnemyFCoverFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [&](const CTAIFriend& leader) { return leader.m_FCover[master.m_nCurrentEnemy]; });
}
f32 EnemyEVisFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [&](i32 leader) { return master.m_Enemies[master.m_nCurrentEnemy].m_EVis[leader]; });
}
f32 EnemyECoverFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [&](i32 leader) { return master.m_Enemies[master.m_nCurrentEnemy].m_ECover[leader]; });
}
f32 EnemyDistToFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [&](i32 leader) { return master.m_PairDist[leader][master.m_nCurrentEnemy]; });
}
f32 EnemyDirFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [&](i32 leader) { return master.m_PairDir[leader][master.m_nCurrentEnemy]; });
}

// --- A friend ---

f32 HealthsFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, [](const CTAIFriend& leader) { return GetHealthPercent(*leader.m_pActor); });
}
f32 AvgDistToFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_fAvgDist);
}
f32 MaxDistToFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_fMaxDist);
}
f32 MinDistToFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_fMinDist);
}
f32 AvgEVisFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_nAvgEVis);
}
f32 MaxEVisFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_nMaxEVis);
}
f32 MinEVisFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_nMinEVis);
}
f32 AvgFCoverFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_nAvgFCover);
}
f32 MaxFCoverFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_nMaxFCover);
}
f32 MinFCoverFriendLeader(CTAIMaster& master, u32 criterion) {
	return OfFriend(master, criterion, &CTAIFriend::m_nMinFCover);
}

// --- An enemy ---

f32 HealthsEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, [](const CTAIEnemy& leader) { return std::clamp(leader.m_nHealthEstimate, 0, 100); });
}
f32 AvgDistToEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_fAvgDist);
}
f32 MaxDistToEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_fMaxDist);
}
f32 MinDistToEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_fMinDist);
}
f32 AvgFVisEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_nAvgFVis);
}
f32 MaxFVisEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_nMaxFVis);
}
f32 MinFVisEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_nMinFVis);
}
f32 AvgECoverEnemyLider(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_nAvgECover);
}
f32 MaxECoverEnemyLider(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_nMaxECover);
}
f32 MinECoverEnemyLider(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, &CTAIEnemy::m_nMinECover);
}
f32 TimeEnemyLeader(CTAIMaster& master, u32 criterion) {
	return OfEnemy(master, criterion, [](const CTAIEnemy& leader) { return g_fAITime - leader.m_fLastSeen; });
}
f32 StateEnemyLeader(CTAIMaster& master, u32 argument) {
	return OfEnemy(master, argument, [=](const CTAIEnemy& leader) { return leader.m_nState == GetSecondNumber(argument) ? 100 : 0; });
}
} // namespace TAIParams

// --- The nodes around a leader; the second number is the distance class ---

using NodeCount = u16 TNodeStats::Band::*;

static f32 AroundEnemy(CTAIMaster& master, u32 argument, NodeCount count) {
	return OfEnemy(master, argument, [&](i32 leader) { return GetEnemyNodes(master, leader).bands[GetSecondNumber(argument)].*count; });
}
static f32 AroundFriend(CTAIMaster& master, u32 argument, NodeCount count) {
	return OfFriend(master, argument, [&](i32 leader) { return GetFriendNodes(master, leader).bands[GetSecondNumber(argument)].*count; });
}

namespace TAIParams {
f32 SafersForEnemyLeader(CTAIMaster& master, u32 argument) {
	return AroundEnemy(master, argument, &TNodeStats::Band::safers);
}
f32 AttackSafersForEnemyLeader(CTAIMaster& master, u32 argument) {
	return AroundEnemy(master, argument, &TNodeStats::Band::attackSafers);
}
f32 CampCountForEnemyLeader(CTAIMaster& master, u32 argument) {
	return AroundEnemy(master, argument, &TNodeStats::Band::camps);
}
f32 DoorCountForEnemyLeader(CTAIMaster& master, u32 argument) {
	return AroundEnemy(master, argument, &TNodeStats::Band::doors);
}
f32 DuckCountForEnemyLeader(CTAIMaster& master, u32 argument) {
	return AroundEnemy(master, argument, &TNodeStats::Band::ducks);
}
f32 FleeCountForEnemyLeader(CTAIMaster& master, u32 argument) {
	return AroundEnemy(master, argument, &TNodeStats::Band::flees);
}
f32 SafersForFriendLeader(CTAIMaster& master, u32 argument) {
	return AroundFriend(master, argument, &TNodeStats::Band::safers);
}
f32 AttackSafersForFriendLeader(CTAIMaster& master, u32 argument) {
	return AroundFriend(master, argument, &TNodeStats::Band::attackSafers);
}
f32 CampCountForFriendLeader(CTAIMaster& master, u32 argument) {
	return AroundFriend(master, argument, &TNodeStats::Band::camps);
}
f32 DoorCountForFriendLeader(CTAIMaster& master, u32 argument) {
	return AroundFriend(master, argument, &TNodeStats::Band::doors);
}
f32 DuckCountForFriendLeader(CTAIMaster& master, u32 argument) {
	return AroundFriend(master, argument, &TNodeStats::Band::ducks);
}
f32 FleeCountForFriendLeader(CTAIMaster& master, u32 argument) {
	return AroundFriend(master, argument, &TNodeStats::Band::flees);
}
} // namespace TAIParams
