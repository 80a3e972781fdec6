// Facts about the places of the squad and its neighbours, and about the nodes around them. They take a distance class.
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/brain/brain_records.h"
#include "game/ai/brain/params/member_values.h"
#include "game/ai/brain/params/squad_surroundings.h"
#include "game/ai/brain/params/tai_param_handlers.h"
#include "game/core/ai_timer.h"

// --- What is looked at anew ---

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

// --- Around the squad ---

static f32 FriendDistToBase(CTAIMaster& master, i32 slot) {
	return master.m_Friends[slot].GetDistToBase(master);
}
static f32 EnemyDistToBase(CTAIMaster& master, i32 slot) {
	return master.m_Enemies[slot].GetDistToBase(master);
}

static auto InSquad(CTAIMaster& master, f32 (*measure)(CTAIMaster& master, i32 slot)) {
	return [&master, measure](i32 slot) { return measure(master, slot); };
}

namespace TAIParams {
f32 RoomRadiusForGC(CTAIMaster& master, u32) {
	return GetGroupNodes(master).roomRadius;
}
f32 SafersForGC(CTAIMaster& master, u32 band) {
	return GetGroupNodes(master).bands[band].safers;
}
f32 AttackSafersForGC(CTAIMaster& master, u32 band) {
	return GetGroupNodes(master).bands[band].attackSafers;
}
f32 CampCountForGC(CTAIMaster& master, u32 band) {
	return GetGroupNodes(master).bands[band].camps;
}
f32 DoorCountForGC(CTAIMaster& master, u32 band) {
	return GetGroupNodes(master).bands[band].doors;
}
f32 DuckCountForGC(CTAIMaster& master, u32 band) {
	return GetGroupNodes(master).bands[band].ducks;
}
f32 FleeCountForGC(CTAIMaster& master, u32 band) {
	return GetGroupNodes(master).bands[band].flees;
}

f32 Morale(CTAIMaster& master, u32) {
	return master.m_fMorale;
}

f32 AvgDistToBase(CTAIMaster& master, u32) {
	return GetAverage(master.m_Friends, InSquad(master, FriendDistToBase));
}
f32 MaxDistToBase(CTAIMaster& master, u32) {
	return GetHighest(master.m_Friends, InSquad(master, FriendDistToBase));
}
f32 MinDistToBase(CTAIMaster& master, u32) {
	return GetLowest(master.m_Friends, InSquad(master, FriendDistToBase));
}
f32 AvgEnemyDistToBase(CTAIMaster& master, u32) {
	return GetAverage(master.m_Enemies, InSquad(master, ::EnemyDistToBase));
}
f32 MaxEnemyDistToBase(CTAIMaster& master, u32) {
	return GetHighest(master.m_Enemies, InSquad(master, ::EnemyDistToBase));
}
f32 MinEnemyDistToBase(CTAIMaster& master, u32) {
	return GetLowest(master.m_Enemies, InSquad(master, ::EnemyDistToBase));
}

// --- The nearest other squad ---

f32 DistToNearestMaster(CTAIMaster& master, u32) {
	return master.m_fNearestMasterDist;
}

// How many per cent of the squad's enemies the neighbours would rather take on, being closer and not weaker.
f32 NearestMasterInvolved(CTAIMaster& master, u32) {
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
} // namespace TAIParams
