// What the rows of tai_param_list.h are made of. Many facts about a squad are the sum, the average, the highest or the lowest of
// a value of its friends, enemies or alarms. Without any of them the result is 0.
#pragma once

#include <algorithm>
#include <functional>
#include <type_traits>

#include "game/ai/actor/actor.h"
#include "game/ai/brain/params/leader_criteria.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"

inline f32 YesOrNo(bool answer) {
	return answer ? 100 : 0;
}

// --- Over a list. The measured value is a field or a function of its records, or a function of their slots ---

template <class List, class Measure>
f32 MeasureSlot(List& list, i32 slot, Measure& measure) {
	if constexpr (std::is_invocable_v<Measure&, i32>) {
		return f32(measure(slot));
	} else {
		return f32(std::invoke(measure, list[slot]));
	}
}

template <class List, class Measure>
f32 GetSum(List& list, Measure measure) {
	f32 sum = 0;
	for (i32 slot : list) {
		sum += MeasureSlot(list, slot, measure);
	}
	return sum;
}

template <class List, class Measure>
f32 GetAverage(List& list, Measure measure) {
	return list.GetCount() > 0 ? GetSum(list, measure) * (1.0f / f32(list.GetCount())) : 0;
}

// The same for a selection of the members.
template <class List, class Measure, class Choose>
f32 GetAverageOf(List& list, Measure measure, Choose choose) {
	f32 sum = 0;
	i32 count = 0;
	for (i32 slot : list) {
		if (MeasureSlot(list, slot, choose)) {
			sum += MeasureSlot(list, slot, measure);
			count++;
		}
	}
	return count > 0 ? sum * (1.0f / f32(count)) : 0;
}

template <class List, class Measure, class Choose, class IsBetter>
f32 GetBestOf(List& list, Measure measure, Choose choose, IsBetter isBetter) {
	f32 best = 0;
	bool isFirst = true;
	for (i32 slot : list) {
		if (MeasureSlot(list, slot, choose)) {
			const f32 value = MeasureSlot(list, slot, measure);
			if (isFirst || isBetter(value, best)) {
				best = value;
				isFirst = false;
			}
		}
	}
	return best;
}

inline constexpr auto EVERY_SLOT = [](i32) { return true; };

template <class List, class Measure, class Choose = decltype(EVERY_SLOT)>
f32 GetHighest(List& list, Measure measure, Choose choose = EVERY_SLOT) {
	return GetBestOf(list, measure, choose, std::greater<>());
}
template <class List, class Measure, class Choose = decltype(EVERY_SLOT)>
f32 GetLowest(List& list, Measure measure, Choose choose = EVERY_SLOT) {
	return GetBestOf(list, measure, choose, std::less<>());
}

// --- The squad's current friend and enemy ---

inline CTAIFriend& GetFriend(CTAIMaster& master) {
	return master.m_Friends[master.m_nCurrentFriend];
}
inline CActor& GetActor(CTAIMaster& master) {
	return *GetFriend(master).m_pActor;
}
inline CTAIEnemy& GetEnemy(CTAIMaster& master) {
	return master.m_Enemies[master.m_nCurrentEnemy];
}

// --- Values of the records ---

f32 GetHealthPercent(CEntity& entity); // in whole per cent, at most 100

inline f32 FriendHealth(const CTAIFriend& member) {
	return GetHealthPercent(*member.m_pActor);
}
inline i32 KnownHealth(const CTAIEnemy& enemy) {
	return std::clamp(enemy.m_nHealthEstimate, 0, 100);
}
inline f32 TimeUnseen(const CTAIEnemy& enemy) {
	return g_fAITime - enemy.m_fLastSeen;
}
inline auto HasWeapon(u32 type) {
	return [=](const CTAIEnemy& enemy) { return enemy.m_nWeaponType == i32(type); };
}
inline auto IsInState(u32 state) {
	return [=](const CTAIEnemy& enemy) { return enemy.m_nState == i32(state); };
}
inline auto PercentInState(u32 state) {
	return [=](const CTAIEnemy& enemy) { return YesOrNo(enemy.m_nState == i32(state)); };
}
// An alarm that is over but still known has a negative remaining time.
inline f32 TimeLeft(const TAIAlarm& alarm) {
	return alarm.m_fEndTime - g_fAITime;
}
inline auto OfType(u32 alarmType) {
	return [=](const TAIAlarm& alarm) { return alarm.m_nType == i32(alarmType); };
}
template <class Member>
auto ToBase(CTAIMaster& master) {
	return [&master](Member& member) { return member.GetDistToBase(master); };
}

// --- How a friend and an enemy stand to each other, by their slots ---

namespace Pair {
using Measure = f32 (*)(const CTAIMaster& master, i32 member, i32 enemy);

inline f32 Dist(const CTAIMaster& master, i32 member, i32 enemy) {
	return master.m_PairDist[member][enemy];
}
inline f32 Dir(const CTAIMaster& master, i32 member, i32 enemy) {
	return master.m_PairDir[member][enemy];
}
inline f32 Orientation(const CTAIMaster& master, i32 member, i32 enemy) {
	return master.m_PairOrientation[member][enemy];
}
inline f32 FVis(const CTAIMaster& master, i32 member, i32 enemy) {
	return f32(master.m_Friends[member].m_FVis[enemy].value);
}
inline f32 FCover(const CTAIMaster& master, i32 member, i32 enemy) {
	return master.m_Friends[member].m_FCover[enemy];
}
inline f32 EVis(const CTAIMaster& master, i32 member, i32 enemy) {
	return master.m_Enemies[enemy].m_EVis[member];
}
inline f32 ECover(const CTAIMaster& master, i32 member, i32 enemy) {
	return master.m_Enemies[enemy].m_ECover[member];
}
inline f32 IsHisEnemy(const CTAIMaster& master, i32 member, i32 enemy) {
	return YesOrNo(master.m_Friends[member].m_pActor->m_nEnemyUID == master.m_Enemies[enemy].m_Entity.uid);
}
} // namespace Pair

inline f32 OfCurrentPair(const CTAIMaster& master, Pair::Measure measure) {
	return master.m_nCurrentFriend < 0 ? 0 : measure(master, master.m_nCurrentFriend, master.m_nCurrentEnemy);
}
inline auto ToEnemies(const CTAIMaster& master, Pair::Measure measure) {
	return [&master, measure](i32 enemy) { return measure(master, master.m_nCurrentFriend, enemy); };
}
inline auto ToFriends(const CTAIMaster& master, Pair::Measure measure) {
	return [&master, measure](i32 member) { return measure(master, member, master.m_nCurrentEnemy); };
}
inline f32 AverageWithWeapon(const CTAIMaster& master, u32 type, Pair::Measure measure) {
	return GetAverageOf(master.m_Enemies, ToEnemies(master, measure), HasWeapon(type));
}
// Uses the way from the current friend to the current enemy, which is searched again when the last result is old.
f32 OfWayToEnemy(CTAIMaster& master, f32 (*measure)(const TEnemyReachment& way));
f32 GetReachPercent(const TEnemyReachment& way);
inline constexpr u16 REACHES_ENEMY = 0x1, ENDS_AT_ONCE = 0x2; // bits of its flags

// --- The friend or enemy whom a criterion selects. A second number can be added: criterion + 25 x number. Without a selected one
// there is nothing to measure, and for a criterion of the other side, only the slot is used ---

inline u32 GetSecondNumber(u32 argument) {
	return argument / LEADER_CRITERIA;
}
template <class List, class Measure>
f32 OfLeader(CTAIMaster& master, List& list, u32 argument, Measure measure) {
	const i32 leader = GetLeader(master, i32(argument) % LEADER_CRITERIA);
	return list.IsUsed(leader) ? MeasureSlot(list, leader, measure) : 0;
}
template <class Measure>
f32 OfFriendLeader(CTAIMaster& master, u32 argument, Measure measure) {
	return OfLeader(master, master.m_Friends, argument, measure);
}
template <class Measure>
f32 OfEnemyLeader(CTAIMaster& master, u32 argument, Measure measure) {
	return OfLeader(master, master.m_Enemies, argument, measure);
}
inline f32 ToFriendLeader(CTAIMaster& master, u32 criterion, Pair::Measure measure) {
	return OfFriendLeader(master, criterion, ToFriends(master, measure));
}
inline f32 ToEnemyLeader(const CTAIMaster& master, u32 criterion, Pair::Measure measure) {
	const i32 leader = FindLeaderForFriend(master, i32(criterion));
	return master.m_Enemies.IsUsed(leader) ? measure(master, master.m_nCurrentFriend, leader) : 0;
}

// --- Weapons and ammunition of the friends, by EWeaponType ---

using WeaponMeasure = f32 (CActor::*)(i32 type);

inline auto CanUseWeapon(u32 type) {
	return [=](const CTAIFriend& member) { return member.m_pActor->AIR_WeaponUsable(i32(type)); };
}
// A friend without such a weapon counts as 0 in the average, and is ignored for the extremes.
f32 AverageOfWeapon(const CTAIMaster& master, u32 type, WeaponMeasure measure);
f32 HighestOfWeapon(const CTAIMaster& master, u32 type, WeaponMeasure measure);
f32 LowestOfWeapon(const CTAIMaster& master, u32 type, WeaponMeasure measure);
f32 OfWeaponInHand(CTAIMaster& master, WeaponMeasure measure); // of the current friend; 0 for empty hands

// --- Surroundings. Old values are updated first ---

const TGroupCenter& GetFriendCenter(CTAIMaster& master);
const TGroupCenter& GetEnemyCenter(CTAIMaster& master);
const TNodeStats& GetFriendNodes(CTAIMaster& master, i32 slot);
const TNodeStats& GetEnemyNodes(CTAIMaster& master, i32 slot);
const TNodeStats& GetGroupNodes(CTAIMaster& master); // around the friends' centre

// Round a leader; the second number is the distance class.
using NodeCount = u16 TNodeStats::Band::*;
inline f32 AroundEnemyLeader(CTAIMaster& master, u32 argument, NodeCount count) {
	return OfEnemyLeader(master, argument,
	                     [&](i32 leader) { return GetEnemyNodes(master, leader).bands[GetSecondNumber(argument)].*count; });
}
inline f32 AroundFriendLeader(CTAIMaster& master, u32 argument, NodeCount count) {
	return OfFriendLeader(master, argument,
	                      [&](i32 leader) { return GetFriendNodes(master, leader).bands[GetSecondNumber(argument)].*count; });
}

f32 GetDistTo(CTAIMaster& master, const CActor* other); // from the current friend; 0 for null
inline auto ToMember(CTAIMaster& master) {
	return [&master](const CTAIFriend& other) { return GetDistTo(master, other.m_pActor); };
}
inline auto IsOther(const CTAIMaster& master) {
	return [current = master.m_nCurrentFriend](i32 slot) { return slot != current; };
}

// Members of the party within the distance class of the squad, or of its enemies.
f32 CountPartyNearby(CTAIMaster& master, u32 radiusClass);
f32 CountPartyInvolved(CTAIMaster& master, u32 radiusClass);
f32 CountPartyAroundEnemies(CTAIMaster& master, u32 radiusClass);
// How many per cent of the squad's enemies the neighbours would rather take on, being closer and not weaker.
f32 GetShareOfNeighbours(CTAIMaster& master);
// Items within the distance class of the current friend, as the crow flies.
f32 CountItems(CTAIMaster& master, u32 radiusClass);
// Those of the kind that he can also walk to: kind + 9 x distance class.
f32 CountItemsOfKind(CTAIMaster& master, u32 argument);

// --- The brain ---

bool RunsBehavior(const CActor& actor, i32 type);
f32 GetCurrentTemplateShare(const CTAIMaster& master, i32 index); // less than 100 when the template has failed lately; 0 for others
f32 GetNormalVariable(CTAIMaster& master, i32 index);             // 0 to 100
