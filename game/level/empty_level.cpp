// Removes a level's entities, and everything that belongs to them.
#include "engine/game_import.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/player/statis_manager.h"
#include "game/editors/navigation/node_editor.h"
#include "game/effects/monster_sounds.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/item.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/world/stepper.h"
#include "game/weapons/projectiles/projectile.h"

static void DeleteEntities(CEntityManager& em) {
	gm->DPrintf("Flushing entities...");
	for (CEntity* entity : em.m_Entities) {
		const i32 index = entity->dwNumber;
		gm->DPrintf("%d ent %p", index, static_cast<void*>(entity));
		entity->PrepareDelete();
		delete entity;
		em.m_Entities[index] = nullptr;
	}
	em.m_Entities.Reset();
}

static void ResetFramePass(CEntityManager& em) {
	em.m_pUpdateList = em.m_pModelList = nullptr;
	em.m_pJointHead = em.m_pJointTail = nullptr;
	em.m_pPhysicHead = em.m_pPhysicTail = nullptr;
	em.m_nFrameModels = 0;
	em.m_PassStatistics = {};
}

static void ResetLists(CEntityManager& em) {
	for (i32 bit = 0; bit < 32; bit++) {
		em.m_pTypeHead[bit] = em.m_pTypeTail[bit] = nullptr;
	}
	em.m_WakeList.Reset();
	em.m_RemovalList.count = 0;
}

static void ResetRooms(CEntityManager& em) {
	for (CRoom& room : em.m_Rooms) {
		room.Reset();
	}
	em.m_Boxes.Reset();
	em.m_nRooms = 0;
}

static void DeleteBroadcasts(CEntityManager& em) {
	TBroadcastRing& ring = em.m_Broadcasts;
	for (; ring.head != ring.tail; ring.head = (ring.head + 1) % TBroadcastRing::CAPACITY) {
		EventPtr event(ring.entries[ring.head].event);
		ring.entries[ring.head] = {};
	}
	em.ResetBroadcasts();
}

static void ResetMission(CEntityManager& em) {
	em.ResetSPTimeLimit();
	em.m_NextMap = {};
	em.m_CompletionReason = {};
	em.m_nMissionState = 0;
	em.m_nMissionCountdown = -1;
}

void FlushEntities() {
	if (!g_pEM) {
		return;
	}
	CEntityManager& em = *g_pEM;
	DeleteObject(g_pPhysicPool);
	if (g_pNodeEditor) {
		g_pNodeEditor->ForgetEntities();
	}
	ResetFramePass(em);
	if (g_pStatisManager) {
		g_pStatisManager->Reset();
	}
	for (i32 bit = 0; bit < 32; bit++) {
		g_nParsedEntities[bit] = g_nCreatedEntities[bit] = 0;
	}
	em.m_pClients->ClearInUse();
	em.m_nSpawnPositions = 0;
	em.ResetLogicGroups();

	DeleteEntities(em);
	ResetLists(em);
	// The rooms' collision spaces must be deleted before the physics world that they are in.
	if (g_pPhysicThread) {
		g_pPhysicThread->ResetConstructions();
	}
	ResetRooms(em);
	em.m_nNextUID = 1;
	em.m_nCutsceneCamera = NO_ENTITY;
	em.m_Lasting.clear();
	em.m_bLevelStartFreeze = true;
	DeleteBroadcasts(em);

	CProjectile::InitPool();
	CItem::InitPool();
	em.m_pPortalCounters.reset();
	em.m_nPortals = 0;
	DeleteObject(g_pMonsterSoundProfiles);
	ResetMission(em);
	em.m_nAlwaysSentEnd = em.m_nAlwaysSentStart;
	em.m_bPausedMP = false;
}

void CEntityManager::ResetSPTimeLimit() {
	if (g_gamemode.Int() == 0) {
		gm->pConsole->ResetVariable("game_timelimit");
	}
}
