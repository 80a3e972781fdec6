#include "game/ai/brain/params/leader_criteria.h"

#include "game/ai/actor/actor.h"
#include "game/ai/brain/params/measures.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"

namespace {
using Measure = f32 (*)(const CTAIMaster& master, i32 slot);

struct Criterion {
	bool picksFriend;
	bool picksHighest;
	Measure measure;
	Pair::Measure measureForFriend; // null: the same
};
} // namespace

// --- What is compared ---

static f32 EnemyHealth(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Enemies[slot].m_nHealthEstimate);
}
static f32 FriendHealth(const CTAIMaster& master, i32 slot) {
	return GetHealthPercent(*master.m_Friends[slot].m_pActor);
}
static f32 EnemyDist(const CTAIMaster& master, i32 slot) {
	return master.m_Enemies[slot].m_fAvgDist;
}
static f32 FriendDist(const CTAIMaster& master, i32 slot) {
	return master.m_Friends[slot].m_fAvgDist;
}
static f32 EnemyVis(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Enemies[slot].m_nAvgFVis);
}
static f32 FriendVis(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Friends[slot].m_nAvgEVis);
}
static f32 EnemyCover(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Enemies[slot].m_nAvgECover);
}
static f32 FriendCover(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Friends[slot].m_nAvgFCover);
}
static f32 EnemyDir(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Enemies[slot].m_nAvgDir);
}
static f32 FriendDir(const CTAIMaster& master, i32 slot) {
	return f32(master.m_Friends[slot].m_nAvgDir);
}
static f32 EnemyTime(const CTAIMaster& master, i32 slot) {
	return TimeUnseen(master.m_Enemies[slot]);
}

// --- The criteria ---

static constexpr Criterion COMPARING[] = {
	{false, false, EnemyHealth, nullptr},    {false, true, EnemyHealth, nullptr},      {true, false, FriendHealth, nullptr},
	{true, true, FriendHealth, nullptr},     {false, true, EnemyDist, Pair::Dist},     {false, false, EnemyDist, Pair::Dist},
	{true, true, FriendDist, nullptr},       {true, false, FriendDist, nullptr},       {false, true, EnemyVis, Pair::FVis},
	{false, false, EnemyVis, Pair::FVis},    {true, true, FriendVis, nullptr},         {true, false, FriendVis, nullptr},
	{false, true, EnemyCover, Pair::ECover}, {false, false, EnemyCover, Pair::ECover}, {true, true, FriendCover, nullptr},
	{true, false, FriendCover, nullptr},     {false, true, EnemyDir, Pair::Dir},       {false, false, EnemyDir, Pair::Dir},
	{true, true, FriendDir, nullptr},        {true, false, FriendDir, nullptr},        {false, true, EnemyTime, nullptr},
	{false, false, EnemyTime, nullptr},
};

// These compare nothing.
enum : i32 { SENIOR_FRIEND = std::size(COMPARING), FIRST_ENEMY, FIRST_FRIEND };
static_assert(FIRST_FRIEND == LEADER_CRITERIA - 1 && SENIOR_FRIEND == FRIENDS_LEADER_CRITERION);

bool PicksFriend(i32 criterion) {
	return criterion < SENIOR_FRIEND ? COMPARING[criterion].picksFriend : criterion != FIRST_ENEMY;
}

template <class List, class Measure>
static i32 FindBest(const List& list, Measure measure, bool wantsHighest) {
	i32 best = -1;
	f32 bestValue = 0;
	for (i32 slot : list) {
		const f32 value = measure(slot);
		if (best == -1 || (wantsHighest ? value > bestValue : value < bestValue)) {
			best = slot;
			bestValue = value;
		}
	}
	return best;
}

static i32 FindLeader(const CTAIMaster& master, i32 criterion, bool isForFriend) {
	switch (criterion) {
	case SENIOR_FRIEND: return master.m_nSeniorFriend;
	case FIRST_ENEMY: return master.m_Enemies.GetFirst();
	case FIRST_FRIEND: return master.m_Friends.GetFirst();
	}
	const Criterion& rule = COMPARING[criterion];
	if (isForFriend && rule.measureForFriend) {
		return FindBest(master.m_Enemies, ToEnemies(master, rule.measureForFriend), rule.picksHighest);
	}
	const auto measure = [&](i32 slot) { return rule.measure(master, slot); };
	return rule.picksFriend ? FindBest(master.m_Friends, measure, rule.picksHighest)
	                        : FindBest(master.m_Enemies, measure, rule.picksHighest);
}

i32 FindLeaderForFriend(const CTAIMaster& master, i32 criterion) {
	return FindLeader(master, criterion, true);
}

i32 GetLeader(CTAIMaster& master, i32 criterion) {
	static constexpr f32 COMPARING_PERIOD = 0.5f, OTHER_PERIOD = 0.1f;
	TLeaderCriterionCache& kept = master.m_LeaderCaches[criterion];
	const bool isUsed = PicksFriend(criterion) ? master.m_Friends.IsUsed(kept.slot) : master.m_Enemies.IsUsed(kept.slot);
	if (g_fAITime > kept.until || !isUsed) {
		kept.until = g_fAITime + (criterion < SENIOR_FRIEND ? COMPARING_PERIOD : OTHER_PERIOD);
		kept.slot = FindLeader(master, criterion, false);
	}
	return kept.slot;
}
