// The two sides of a fight: how many they are, how far apart, how well they see each other, and how healthy.
#include <algorithm>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/squad_surroundings.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/way_distance.h"

f32 GetHealthPercent(CEntity& entity) {
	const f32 health = entity.GetHealth();
	return health < 1 ? 0 : f32(i32(std::min(health, 100.0f)));
}

static f32 FriendHealth(const CTAIFriend& member) {
	return GetHealthPercent(*member.m_pActor);
}

// --- Members of the party around the squad ---

static bool IsNearFriends(const CTAIMaster& master, const CMonster& monster, f32 radius) {
	for (i32 slot : master.m_Friends) {
		const CActor& actor = *master.m_Friends[slot].m_pActor;
		if (GetWayDistance(monster.origin, monster.room, actor.origin, actor.room) <= radius) {
			return true;
		}
	}
	return false;
}

static bool IsNearEnemies(const CTAIMaster& master, const CMonster& monster, f32 radius) {
	for (i32 slot : master.m_Enemies) {
		const CTAIEnemy& enemy = master.m_Enemies[slot];
		if (GetWayDistance(monster.origin, monster.room, enemy.m_vPos, enemy.m_nRoom) <= radius) {
			return true;
		}
	}
	return false;
}

// A creature without a squad is free to help.
static bool MayTakePart(CMonster& monster) {
	const CTAIMaster* master = monster.GetMaster();
	return !master || IsInvolved(*master, TAITemplateStep::InvolvedForParty);
}

template <class Choose>
static i32 CountPartyMembers(const CTAIMaster& master, Choose choose) {
	i32 count = 0;
	for (i32 entry : g_pAIManager->m_Monsters) {
		CMonster& monster = *g_pAIManager->m_Monsters[entry];
		count += monster.m_nParty == u32(master.m_nParty) && choose(monster);
	}
	return count;
}

namespace TAIParams {
f32 CountOfPartyMembers(CTAIMaster& master, u32 radiusClass) {
	const f32 radius = TNodeStats::BAND_RADIUS[radiusClass];
	return f32(master.m_Friends.GetCount() + CountPartyMembers(master, [&](CMonster& monster) {
				   return monster.GetMaster() != &master && IsNearFriends(master, monster, radius);
			   }));
}

f32 PartyMembersInvolved(CTAIMaster& master, u32 radiusClass) {
	if (master.m_Enemies.GetCount() == 0) {
		return 0;
	}
	const f32 radius = TNodeStats::BAND_RADIUS[radiusClass];
	return f32(master.m_Friends.GetCount() + CountPartyMembers(master, [&](CMonster& monster) {
				   return monster.GetMaster() != &master && MayTakePart(monster) &&
		                  (IsNearEnemies(master, monster, radius) || IsNearFriends(master, monster, radius));
			   }));
}

f32 PartyMembersAroundEnemys(CTAIMaster& master, u32 radiusClass) {
	return f32(CountPartyMembers(master, [&](CMonster& monster) {
		return MayTakePart(monster) && IsNearEnemies(master, monster, TNodeStats::BAND_RADIUS[radiusClass]);
	}));
}

// --- Numbers ---

f32 CountOfEnemy(CTAIMaster& master, u32) {
	return f32(master.m_Enemies.GetCount());
}
f32 CountOfFriend(CTAIMaster& master, u32) {
	return f32(master.m_Friends.GetCount());
}
f32 RadiusEnemyGroup(CTAIMaster& master, u32) {
	return GetEnemyCenter(master).radius;
}
f32 RadiusFriendGroup(CTAIMaster& master, u32) {
	return GetFriendCenter(master).radius;
}
f32 WeaponCountForEnemy(CTAIMaster& master, u32 type) {
	return GetSum(master.m_Enemies, [=](const CTAIEnemy& enemy) { return enemy.m_nWeaponType == i32(type); });
}

// --- Distances ---

f32 AvgDist(CTAIMaster& master, u32) {
	return master.m_fAvgPairDist;
}
f32 MaxAvgDistToFriend(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, &CTAIFriend::m_fAvgDist);
}
f32 MinAvgDistToFriend(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, &CTAIFriend::m_fAvgDist);
}
f32 AvgMaxDistToFriend(CTAIMaster& master, u32) {
	return GetAverage(master.m_Friends, &CTAIFriend::m_fMaxDist);
}
f32 MaxMaxDistToFriend(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, &CTAIFriend::m_fMaxDist);
}
f32 MinMaxDistToFriend(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, &CTAIFriend::m_fMaxDist);
}
f32 AvgMinDistToFriend(CTAIMaster& master, u32) {
	return GetAverage(master.m_Friends, &CTAIFriend::m_fMinDist);
}
f32 MaxMinDistToFriend(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, &CTAIFriend::m_fMinDist);
}
f32 MinMinDistToFriend(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, &CTAIFriend::m_fMinDist);
}
f32 MaxAvgDistToEnemy(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, &CTAIEnemy::m_fAvgDist);
}
f32 MinAvgDistToEnemy(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, &CTAIEnemy::m_fAvgDist);
}
f32 AvgMaxDistToEnemy(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, &CTAIEnemy::m_fMaxDist);
}
f32 MaxMaxDistToEnemy(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, &CTAIEnemy::m_fMaxDist);
}
f32 MinMaxDistToEnemy(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, &CTAIEnemy::m_fMaxDist);
}
f32 AvgMinDistToEnemy(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, &CTAIEnemy::m_fMinDist);
}
f32 MaxMinDistToEnemy(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, &CTAIEnemy::m_fMinDist);
}
f32 MinMinDistToEnemy(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, &CTAIEnemy::m_fMinDist);
}

// --- Sight. F is how well friends see enemies, E how well enemies see friends ---

f32 AvgFVis(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, &CTAIEnemy::m_nAvgFVis);
}
f32 MaxFVis(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, &CTAIEnemy::m_nAvgFVis);
}
f32 MinFVis(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, &CTAIEnemy::m_nAvgFVis);
}
f32 AvgEVis(CTAIMaster& master, u32) {
	return GetAverage(master.m_Friends, &CTAIFriend::m_nAvgEVis);
}
f32 MaxEVis(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, &CTAIFriend::m_nAvgEVis);
}
f32 MinEVis(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, &CTAIFriend::m_nAvgEVis);
}

// --- Health ---

f32 SumEnemyHealths(CTAIMaster& master, u32) {
	return GetSum(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate);
}
f32 AvgEnemyHealths(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate);
}
f32 MaxEnemyHealths(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate);
}
f32 MinEnemyHealths(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, &CTAIEnemy::m_nHealthEstimate);
}
f32 SumFriendHealths(CTAIMaster& master, u32) {
	return GetSum(master.m_Friends, FriendHealth);
}
f32 AvgFriendHealths(CTAIMaster& master, u32) {
	return GetAverage(master.m_Friends, FriendHealth);
}
f32 MaxFriendHealths(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, FriendHealth);
}
f32 MinFriendHealths(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, FriendHealth);
}
} // namespace TAIParams

// --- News of the enemies ---

static auto IsInState(u32 state) {
	return [=](const CTAIEnemy& enemy) { return enemy.m_nState == i32(state); };
}

static f32 TimeUnseen(const CTAIEnemy& enemy) {
	return g_fAITime - enemy.m_fLastSeen;
}

namespace TAIParams {
f32 RelativeEnemyState(CTAIMaster& master, u32 state) {
	return GetAverage(master.m_Enemies, [=](const CTAIEnemy& enemy) { return IsInState(state)(enemy) ? 100 : 0; });
}
f32 AbsoluteEnemyState(CTAIMaster& master, u32 state) {
	return GetSum(master.m_Enemies, IsInState(state));
}
f32 AvgEnemyTime(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, TimeUnseen);
}
f32 MaxEnemyTime(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, TimeUnseen);
}
f32 MinEnemyTime(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, TimeUnseen);
}
} // namespace TAIParams
