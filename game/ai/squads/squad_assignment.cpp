// Forms squads: actors without one get one, and squads that meet may merge.
//
// All monster types have a squad size of 1, so every actor has a squad of his own and none merge.
#include <algorithm>
#include <cfloat>

#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/way_distance.h"
#include "game/entities/manager/entity_manager.h"

static constexpr f32 LEAST_DISTANCE = 10;

// --- Actors without a squad

// The actor in that place of the entity table, when there is one that waits for a squad.
static CActor* GetWaitingActor(i32 index) {
	CEntity* entity = g_pEM->m_Entities[index];
	if (!entity || entity->m_dwType != ET_ACTOR) {
		return nullptr;
	}
	CActor* actor = static_cast<CActor*>(entity);
	const bool isWaiting = !actor->m_pMaster && actor->m_nAIIndex == -1 && !actor->IsScriptDriven() && !(actor->m_dwState & ESB_DYING);
	return isWaiting ? actor : nullptr;
}

namespace {
// A squad that is being put together: the head, and those nearest to it.
struct NewSquad {
	void Offer(CActor* actor, f32 distance, i32 size) {
		i32 place = count;
		while (place > 1 && distances[place - 1] > distance) {
			place--;
		}
		if (place >= size) {
			return;
		}
		count = std::min(count + 1, size);
		std::copy_backward(members + place, members + count - 1, members + count);
		std::copy_backward(distances + place, distances + count - 1, distances + count);
		members[place] = actor;
		distances[place] = distance;
	}

	CActor* members[MAX_SQUAD_FRIENDS] = {};
	f32 distances[MAX_SQUAD_FRIENDS] = {};
	i32 count = 1;
};
} // namespace

static NewSquad GatherSquad(CActor& head, i32 headIndex) {
	NewSquad squad;
	squad.members[0] = &head;
	const i32 typeSize = g_pAIManager->m_Brain.m_MonsterTypes[head.m_nMonsterType].squadSize;
	const i32 size = head.m_dwActorSettings & AIAP_MANUALWAKEUP ? 1 : std::min(typeSize, MAX_SQUAD_FRIENDS);
	if (size <= 1) {
		return squad;
	}
	const f32 limit = std::max(ai_mastermergingdist.Float(), LEAST_DISTANCE);
	for (i32 index = g_pEM->m_Entities.GetNext(headIndex); index != -1; index = g_pEM->m_Entities.GetNext(index)) {
		CActor* actor = GetWaitingActor(index);
		if (!actor || actor->m_nParty != head.m_nParty || actor->m_nMonsterType != head.m_nMonsterType) {
			continue;
		}
		const f32 distance = PathLengthToPosition(actor->origin, head.origin, true);
		if (distance >= 0 && distance <= limit) {
			squad.Offer(actor, distance, size);
		}
	}
	return squad;
}

void CAIManager::AssignMasters() {
	for (const CEntity* entity : g_pEM->m_Entities) {
		if (entity->m_dwType != ET_ACTOR) {
			continue;
		}
		if (!m_Brain.m_MonsterTypes.Has(static_cast<const CActor*>(entity)->m_nMonsterType)) {
			gm->Printf("Bad monster type for actor detected...");
			continue;
		}
		CActor* head = GetWaitingActor(entity->dwNumber);
		if (!head) {
			continue;
		}
		const NewSquad squad = GatherSquad(*head, entity->dwNumber);
		CTAIMaster* master = g_MasterPool.AllocMaster();
		if (!master) {
			gm->Error(1, "Master count limit is exceed!");
			return;
		}
		master->AddFriends(squad.members, squad.count, i32(head->m_nParty));
	}
}

// --- Squads among each other

static CActor& GetSenior(const CTAIMaster& master) {
	return *master.m_Friends[master.m_nSeniorFriend].m_pActor;
}

static void SetNeighbour(CTAIMaster& master, f32 distance, i32 neighbour) {
	if (!(master.m_dwMasterFlags & MSF_NEARESTSET) || distance < master.m_fNearestMasterDist) {
		master.m_fNearestMasterDist = distance;
		master.m_nNearestMaster = neighbour;
	}
}

void CAIManager::UpdateMasterGroup(CTAIMaster& master) {
	const f32 meeting = std::max(ai_mastermeetingdist.Float(), LEAST_DISTANCE);
	const i32 scripted = m_Brain.GetScriptedType();
	f32 least = FLT_MAX;
	i32 nearest = -1;
	for (i32 slot : m_Masters) {
		CTAIMaster& other = *m_Masters[slot];
		if (&other == &master || other.m_Friends.GetCount() == 0 || other.m_nParty != master.m_nParty) {
			continue;
		}
		const CActor &here = GetSenior(master), &there = GetSenior(other);
		const f32 distance = GetWayDistance(here.origin, here.room, there.origin, there.room);
		const bool isCommanded = master.GetMonsterType() == scripted || other.GetMonsterType() == scripted;
		if (!isCommanded && master.CanMergeWith(other, distance)) {
			if (master.m_Friends.GetCount() < other.m_Friends.GetCount()) {
				other.Merge(master);
				return;
			}
			master.Merge(other);
			continue;
		}
		if (distance < meeting && g_fAITime > master.m_fGroupCheckTime) {
			master.ScheduleGroupCheck();
		}
		if (distance < least) {
			least = distance;
			nearest = slot;
		}
	}
	// The other one learns of it, too, unless it knows a nearer one since it looked itself.
	CTAIMaster* neighbour = m_Masters.IsUsed(nearest) ? m_Masters[nearest] : nullptr;
	if (neighbour && neighbour->m_Friends.GetCount() > 0) {
		SetNeighbour(master, least, nearest);
		SetNeighbour(*neighbour, least, master.m_nActiveIndex);
		neighbour->m_dwMasterFlags |= MSF_NEARESTSET;
	} else if (!(master.m_dwMasterFlags & MSF_NEARESTSET)) {
		master.m_fNearestMasterDist = 0;
		master.m_nNearestMaster = -1;
	}
	master.m_dwMasterFlags &= ~MSF_NEARESTSET;
}
