#include "game/ai/brain/params/measures.h"

#include <iterator>

#include "engine/math/vector.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/brain/behavior_command.h"
#include "game/ai/brain/brain_records.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/way_distance.h"
#include "game/weapons/ai_item_info.h"

f32 GetHealthPercent(CEntity& entity) {
	const f32 health = entity.GetHealth();
	return health < 1 ? 0 : f32(i32(std::min(health, 100.0f)));
}

// --- The way to the enemy ---

f32 OfWayToEnemy(CTAIMaster& master, f32 (*measure)(const TEnemyReachment& way)) {
	if (master.m_nCurrentFriend < 0) {
		return 0;
	}
	GetFriend(master).UpdateReachment(master, master.m_nCurrentEnemy);
	return measure(GetFriend(master).m_Reach[master.m_nCurrentEnemy]);
}

f32 GetReachPercent(const TEnemyReachment& way) {
	static constexpr f32 ALL_BUT_THERE = 99;
	if (!(way.wFlags & ENDS_AT_ONCE)) {
		return way.m_flPercent;
	}
	return way.wFlags & REACHES_ENEMY ? 100 : ALL_BUT_THERE;
}

// --- Weapons ---

static auto OfWeapon(u32 type, WeaponMeasure measure) {
	return [=](const CTAIFriend& member) { return (member.m_pActor->*measure)(i32(type)); };
}

f32 AverageOfWeapon(const CTAIMaster& master, u32 type, WeaponMeasure measure) {
	return GetAverage(master.m_Friends,
	                  [=](const CTAIFriend& member) { return CanUseWeapon(type)(member) ? OfWeapon(type, measure)(member) : 0; });
}

f32 HighestOfWeapon(const CTAIMaster& master, u32 type, WeaponMeasure measure) {
	return std::max(GetHighest(master.m_Friends, OfWeapon(type, measure), CanUseWeapon(type)), 0.0f);
}

f32 LowestOfWeapon(const CTAIMaster& master, u32 type, WeaponMeasure measure) {
	return GetLowest(master.m_Friends, OfWeapon(type, measure), CanUseWeapon(type));
}

f32 OfWeaponInHand(CTAIMaster& master, WeaponMeasure measure) {
	CActor& actor = GetActor(master);
	const i32 type = actor.GetCurrentWeaponType();
	return type == EWT_NONE ? 0 : (actor.*measure)(type);
}

// --- Surroundings ---

const TGroupCenter& GetFriendCenter(CTAIMaster& master) {
	if (g_fAITime > master.m_FriendCenter.refreshTime) {
		master.UpdateFriendGroupCenter();
	}
	return master.m_FriendCenter;
}

const TGroupCenter& GetEnemyCenter(CTAIMaster& master) {
	if (g_fAITime > master.m_EnemyCenter.refreshTime) {
		master.UpdateEnemyGroupCenter();
	}
	return master.m_EnemyCenter;
}

const TNodeStats& GetFriendNodes(CTAIMaster& master, i32 slot) {
	CTAIFriend& member = master.m_Friends[slot];
	if (g_fAITime > member.m_NodeStats.refreshTime) {
		member.m_NodeStats.Update(member.m_pActor->GetNearestNodeCached(), master);
	}
	return member.m_NodeStats;
}

const TNodeStats& GetEnemyNodes(CTAIMaster& master, i32 slot) {
	CTAIEnemy& enemy = master.m_Enemies[slot];
	if (g_fAITime > enemy.m_NodeStats.refreshTime) {
		enemy.m_NodeStats.Update(enemy.m_pNode, master);
	}
	return enemy.m_NodeStats;
}

const TNodeStats& GetGroupNodes(CTAIMaster& master) {
	if (g_fAITime > master.m_GroupNodeStats.refreshTime) {
		master.m_GroupNodeStats.Update(master.GetGroupCenterNode(), master);
	}
	return master.m_GroupNodeStats;
}

bool IsInvolved(const CTAIMaster& master, u32 involvement) {
	return master.m_pTemplate && master.m_pTemplate->steps.Has(master.m_nStep) &&
	       master.m_pTemplate->steps[master.m_nStep].involvement & involvement;
}

f32 GetDistTo(CTAIMaster& master, const CActor* other) {
	const CActor& actor = GetActor(master);
	return other ? GetWayDistance(actor.origin, actor.room, other->origin, other->room) : 0;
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

f32 CountPartyNearby(CTAIMaster& master, u32 radiusClass) {
	const f32 radius = TNodeStats::BAND_RADIUS[radiusClass];
	return f32(master.m_Friends.GetCount() + CountPartyMembers(master, [&](CMonster& monster) {
				   return monster.GetMaster() != &master && IsNearFriends(master, monster, radius);
			   }));
}

f32 CountPartyInvolved(CTAIMaster& master, u32 radiusClass) {
	if (master.m_Enemies.GetCount() == 0) {
		return 0;
	}
	const f32 radius = TNodeStats::BAND_RADIUS[radiusClass];
	return f32(master.m_Friends.GetCount() + CountPartyMembers(master, [&](CMonster& monster) {
				   return monster.GetMaster() != &master && MayTakePart(monster) &&
		                  (IsNearEnemies(master, monster, radius) || IsNearFriends(master, monster, radius));
			   }));
}

f32 CountPartyAroundEnemies(CTAIMaster& master, u32 radiusClass) {
	return f32(CountPartyMembers(master, [&](CMonster& monster) {
		return MayTakePart(monster) && IsNearEnemies(master, monster, TNodeStats::BAND_RADIUS[radiusClass]);
	}));
}

f32 GetShareOfNeighbours(CTAIMaster& master) {
	if (master.m_Enemies.GetCount() == 0) {
		return 100;
	}
	if (!g_pAIManager->m_Masters.IsUsed(master.m_nNearestMaster)) {
		return 0;
	}
	CTAIMaster& other = *g_pAIManager->m_Masters[master.m_nNearestMaster];
	if (other.m_Friends.GetCount() == 0 || !IsInvolved(other, TAITemplateStep::InvolvedForNeighbours) ||
	    ReadParam(other, param_SumFriendHealths, 0) < ReadParam(master, param_SumFriendHealths, 0)) {
		return 0;
	}
	return GetAverage(master.m_Enemies, [&](const CTAIEnemy& enemy) {
		const i32 shared = other.FindEnemyByUID(enemy.m_Entity.uid);
		return shared != -1 && other.m_Enemies[shared].m_fAvgDist < enemy.m_fAvgDist ? 100 : 0;
	});
}

// --- Items ---

// The kinds of items that brains ask for.
static constexpr struct {
	i32 type;
	bool needsZeroValue; // the value of flags and bases is their team
} ITEM_KINDS[] = {
	{AIT_HEALTH, false}, {AIT_ARMOR, false}, {AIT_WEAPON, false}, {AIT_AMMO, false}, {AIT_POWERUP, false},
	{AIT_FLAG, true},    {AIT_BASE, true},   {AIT_FLAG, true},    {AIT_BASE, true},
};

template <class Choose>
static f32 CountItemsWithin(CTAIMaster& master, f32 radius, Choose choose) {
	const CActor& actor = *master.m_Friends[master.m_nCurrentFriend].m_pActor;
	i32 count = 0;
	for (i32 entry : g_pAIManager->m_Items) {
		CEntity& item = *g_pAIManager->m_Items[entry];
		count += item.IsActive() && VectorLength(item.origin - actor.origin) <= radius && choose(item);
	}
	return f32(count);
}

f32 CountItems(CTAIMaster& master, u32 radiusClass) {
	return CountItemsWithin(master, TNodeStats::BAND_RADIUS[radiusClass], [](CEntity&) { return true; });
}

f32 CountItemsOfKind(CTAIMaster& master, u32 argument) {
	const auto& kind = ITEM_KINDS[argument % std::size(ITEM_KINDS)];
	const f32 radius = TNodeStats::BAND_RADIUS[argument / std::size(ITEM_KINDS)];
	return CountItemsWithin(master, radius, [&](CEntity& item) {
		const CAIItemInfo* info = item.GetItemInfo();
		return info && info->m_nItemType == kind.type && (!kind.needsZeroValue || info->m_nValue == 0) &&
		       PathLengthLimited(master.m_Friends[master.m_nCurrentFriend].m_pActor->GetNearestNodeCached(), item.GetNearestNodeCached(),
		                         radius, false) >= 0;
	});
}

// --- The brain ---

bool RunsBehavior(const CActor& actor, i32 type) {
	return actor.m_pRootBehavior && actor.m_pRootBehavior->GetType() == type;
}

f32 GetCurrentTemplateShare(const CTAIMaster& master, i32 index) {
	if (!master.m_pTemplate || master.m_nTemplate != (index & 0xFFFF) || master.m_nCandidate < 0 ||
	    master.m_nCandidate >= MAX_TEMPLATE_CANDIDATES) {
		return 0;
	}
	const TTemplateCandidateState& candidate = master.m_Candidates[master.m_nCandidate];
	return candidate.blockedUntil <= g_fAITime ? 100 : 100 * candidate.blockedFactor;
}

f32 GetNormalVariable(CTAIMaster& master, i32 index) {
	const TAIVariable& variable = g_pAIManager->m_Brain.m_Variables[index];
	const f32 value = GetSquadVariable(master, variable);
	return variable.flags & TAIVariable::Percentage ? value : std::clamp(value, 0.0f, 100.0f);
}
