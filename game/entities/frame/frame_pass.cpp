// The entities' part of a frame.
#include <algorithm>
#include <bit>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/creatures/player/statis_manager.h"
#include "game/effects/flame.h"
#include "game/entities/frame/own_clock.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/world/physic_geom.h"
#include "game/weapons/weapon.h"

// How long a deleted entity stays, so that everybody can drop their references to it.
static constexpr i32 REMOVAL_DELAY = 1000;

void CEntityManager::Think() {
	gm->ProfileBegin("CEntityManager::Think");
	if (g_pStatisManager) {
		g_pStatisManager->Update();
	}
	CFlame::CountFireSounds();
	UpdateMissionEnd();
	UpdateMissionTimer(false);
	ProcessQueue(true);
	if (!ThinkRelevant()) {
		ThinkAll();
	}
	CWeapon::UpdateLeadShots();
	SortRooms();
	gm->ProfileEnd();
}

// Neighbours get mixed up slowly as entities come and go, so one room is sorted now and then.
void CEntityManager::SortRooms() {
	static constexpr u32 INTERVAL = 64;
	if (m_nRooms > 0 && m_nFrameCounter % INTERVAL == 0) {
		m_Boxes.Sort(i32(m_nFrameCounter / INTERVAL % u32(m_nRooms)));
	}
}

static void SetText(const ConsoleVar& variable, const char* text) {
	if (variable.Record()) {
		variable.Record()->SetString(text);
	}
}

// A completed mission ends after a delay. The host then finds the result and the next level.
void CEntityManager::UpdateMissionEnd() {
	if (m_nMissionCountdown == -1) {
		return;
	}
	const i32 frame = i32(g_pSysTimer->dt);
	if (m_nMissionCountdown > frame) {
		m_nMissionCountdown -= frame;
		return;
	}
	m_nMissionCountdown = -1;
	SetText(g_loadmap, m_NextMap.text);
	if (sv_levelresult.Record()) {
		sv_levelresult.Record()->SetInt(m_nMissionState);
	}
	SetText(sv_level_comp_reason, m_CompletionReason.text);
	ShowSkillsForm();
}

// --- Steps of both passes

// Events that were posted in this frame wait for the next one, so that every receiver gets them exactly once.
void CEntityManager::DeliverBroadcasts(CEntity* entity) {
	for (i32 i = m_Broadcasts.head; i != m_Broadcasts.tail; i = (i + 1) % TBroadcastRing::CAPACITY) {
		const TBroadcastRing::Entry& entry = m_Broadcasts.entries[i];
		if (entry.frameTag == m_nFrameCounter) {
			return;
		}
		if (entry.event && (entry.typeMask & entity->m_dwType)) {
			entity->ProcessEvent(entry.event, true);
		}
	}
}

static void UpdateEntity(CEntity* entity) {
	entity->Update();
	entity->m_dwState &= ~ESB_CHANNELS_PUSHED;
}

// Posts the lines of the animation frames that have passed. A shared model needs this entity's records again afterwards.
static void UpdateAnimation(CEntity* entity) {
	if (!(entity->dwFlags & EF_NO_MODEL_ANIMATION)) {
		entity->PostAnimationEvents();
	}
	if (entity->m_pModel && !entity->HasLevelModel()) {
		entity->m_dwState &= ~ESB_CHANNELS_PUSHED;
	}
}

// Begins the removal of a deleted entity, which nobody sees any more.
static void StampRemoval(CEntity* entity) {
	entity->StampDeleteTime();
	entity->LeaveTriggers();
	entity->LeavePhysics();
	for (CEntity* follower : g_pEM->m_Entities) {
		if (follower->m_Link == entity->GetRef()) {
			follower->m_Link = {};
		}
	}
}

static bool IsRemovalDue(const CEntity* entity) {
	return GetGameTime() - entity->m_dwDeleteTime > REMOVAL_DELAY;
}

// The full pass, which runs without a player, doesn't move the clocks.
static bool s_bClocksRun = false;

void UpdateOwnClock(CEntity& entity) {
	if (!s_bClocksRun) {
		return;
	}
	const TMoment now = GetGameTime();
	if ((entity.m_dwState & ESB_CLOCK_HELD) || (g_pStatisManager && g_pStatisManager->IsInShell(entity.origin))) {
		entity.m_nFrozenLocalTime = i32(std::min<i64>(now - entity.m_nLocalClockBase, 0x7FFFFFFF));
	} else {
		entity.m_nLocalClockBase = now - entity.m_nFrozenLocalTime;
	}
}

void CEntityManager::ClosePass() {
	while (m_Broadcasts.head != m_Broadcasts.tail) {
		TBroadcastRing::Entry& entry = m_Broadcasts.entries[m_Broadcasts.head];
		if (entry.frameTag == m_nFrameCounter) {
			break;
		}
		EventPtr seenByAll(entry.event);
		entry = {};
		m_Broadcasts.head = (m_Broadcasts.head + 1) % TBroadcastRing::CAPACITY;
	}
	gm->pWorld->SetPortalStates(m_pPortalCounters.get());
	PhysicSyncEntityGeoms();
}

// --- The full pass: every entity of the level

void CEntityManager::ThinkAll() {
	s_bClocksRun = false;
	// Everybody runs anyway, so this only clears the lists of what physics has woken.
	GatherPhysics();

	m_nFrameModels = 0;
	for (CEntity* entity : m_Entities) {
		if (!(entity->m_dwState & ESB_DELETED)) {
			PushModelState(entity);
		}
	}
	SendFrameModels();
	if (g_pAIManager) {
		g_pAIManager->Update();
	}
	UpdateRooms();

	m_nFrameCounter++;
	// A released slot still knows the next one.
	for (CEntity* entity : m_Entities) {
		if (!(entity->m_dwState & ESB_DELETED)) {
			DeliverBroadcasts(entity);
			if (entity->dwFlags & EF_EVENTS_ONLY) {
				entity->ProcessQueue(true);
			} else {
				UpdateAnimation(entity);
				entity->ResetMarker();
				UpdateEntity(entity);
			}
		} else if (entity->m_dwDeleteTime == NEVER) {
			StampRemoval(entity);
		} else if (IsRemovalDue(entity)) {
			Destroy(entity);
		}
	}
	ClosePass();
	for (CEntity* entity : m_Entities) {
		entity->MarkAnimationChanged();
	}
}

// --- The relevant pass: only what was gathered (frame_gather.cpp)

// How many entities carry it, one on the other.
static i32 CountCarriers(const CEntity& entity) {
	static constexpr i32 MOST = 8; // some may be linked in a circle
	i32 count = 0;
	for (const CEntity* carrier = entity.m_Link.Get(); carrier && count < MOST; carrier = carrier->m_Link.Get()) {
		count++;
	}
	return count;
}

// A gun on a car on a platform follows the car after that has moved: otherwise it would trail a frame behind.
static void FollowLinks(const i32* updated, i32 count) {
	i32 most = 0;
	for (i32 carriers = 0; carriers <= most; carriers++) {
		for (i32 i = count - 1; i >= 0; i--) {
			CEntity* entity = g_pEM->GetEntityAt(updated[i]);
			const i32 own = entity ? CountCarriers(*entity) : 0;
			most = std::max(most, own);
			if (entity && own == carriers) {
				entity->FollowLink();
			}
		}
	}
}

bool CEntityManager::ThinkRelevant() {
	if (!(g_gamemode ? GatherRelevantMP() : GatherRelevantSP())) {
		return false;
	}
	s_bClocksRun = true;
	m_nFrameModels = 0;
	for (CEntity* entity = m_pModelList; entity; entity = entity->m_pModelLink) {
		PushModelState(entity);
	}
	SendFrameModels();
	if (g_pAIManager) {
		g_pAIManager->Update();
	}
	UpdateRooms();

	m_nFrameCounter++;
	m_RemovalList.count = 0;
	if (game_debug_update_stat.Int() % 10 == 2) {
		for (CEntity* entity = m_pUpdateList; entity; entity = entity->m_pUpdateLink) {
			if (entity->m_dwType) {
				m_PassStatistics.byType[std::countr_zero(entity->m_dwType)]++;
			}
		}
	}

	static i32 updated[MAX_ENTITIES];
	i32 updatedCount = 0;
	for (CEntity *entity = m_pUpdateList, *next; entity; entity = next) {
		next = entity->m_pUpdateLink;
		if (entity->m_dwState & ESB_DELETED) {
			RemoveRelevant(entity);
		} else {
			RunRelevant(entity);
			updated[updatedCount++] = entity->dwNumber;
		}
	}
	FollowLinks(updated, updatedCount);

	ClosePass();
	if (CPhysicPool* pool = GetPhysicPool()) {
		pool->Update();
	}
	for (CEntity* entity = m_pModelList; entity; entity = entity->m_pModelLink) {
		entity->MarkAnimationChanged();
	}
	return true;
}

void CEntityManager::RunRelevant(CEntity* entity) {
	DeliverBroadcasts(entity);
	UpdateOwnClock(*entity);
	if (entity->dwFlags & EF_EVENTS_ONLY) {
		entity->ProcessQueue(true);
		return;
	}
	UpdateAnimation(entity);
	// The entity may be attached to a model that has moved.
	entity->DropWorldBox();
	entity->m_dwState &= ~ESB_MODEL_AXES_VALID;
	UpdateEntity(entity);
}

void CEntityManager::RemoveRelevant(CEntity* entity) {
	if (entity->GetQueuedCount() > 0) {
		entity->ClearQueue();
	}
	const i32 index = entity->dwNumber;
	if (entity->m_dwDeleteTime == NEVER) {
		StampRemoval(entity);
		entity->dwSelfNumber = index;
	} else if (IsRemovalDue(entity)) {
		Destroy(entity);
		return;
	}
	if (m_RemovalList.count < MAX_ENTITIES) {
		m_RemovalList.index[m_RemovalList.count++] = index;
	}
}
