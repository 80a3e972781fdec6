// Chooses the entities that run in a frame: those near the clients' views, those that the AI drives, and those that
// something has happened to. The lists run through links in the entities, newest first.
#include <algorithm>
#include <bit>

#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/saved_animation.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/stepper.h"

static void PushToFront(CEntity* entity, CEntity*& head, CEntity*& tail) {
	entity->m_pUpdateLink = head;
	head = entity;
	if (!tail) {
		tail = entity;
	}
}

i32 CEntityManager::AddToFramePass(CEntity* added) {
	CEntity* entity = GetEntityAt(added->dwNumber);
	if (!entity || entity->m_nGatherStamp == i32(m_nFrameCounter)) {
		return 0;
	}
	// Events that are posted from now on wait for the next frame.
	entity->ResetMarker();
	entity->m_nGatherStamp = i32(m_nFrameCounter);
	if (entity->m_dwType & ET_PHYSICJOINT) {
		PushToFront(entity, m_pJointHead, m_pJointTail);
	} else if (entity->m_dwType & ET_LOCKFORUPDATE) {
		PushToFront(entity, m_pPhysicHead, m_pPhysicTail);
	} else {
		entity->m_pUpdateLink = m_pUpdateList;
		m_pUpdateList = entity;
	}
	if (!(entity->m_dwState & ESB_DELETED) && ((entity->m_dwState & ESB_LEVEL_MODEL) || (entity->dwFlags & EF_CONTROLLED_PWS))) {
		entity->m_pModelLink = m_pModelList;
		m_pModelList = entity;
		m_PassStatistics.models++;
	}
	return 1 + entity->AddLinkedToFramePass();
}

// Joints come first, then everything that physics moves, then all others.
void CEntityManager::JoinPassLists() {
	if (m_pPhysicHead) {
		m_pPhysicTail->m_pUpdateLink = m_pUpdateList;
		m_pUpdateList = m_pPhysicHead;
	}
	if (m_pJointHead) {
		m_pJointTail->m_pUpdateLink = m_pUpdateList;
		m_pUpdateList = m_pJointHead;
	}
}

bool CEntityManager::GatherRelevantSP() {
	m_nAlwaysSentEnd = m_nAlwaysSentStart;
	TClientRecord* client = m_pClients ? m_pClients->Find(0) : nullptr;
	CEntity* viewer = client && client->entity ? GetEntityAt(client->entity->GetCameraEntity()) : nullptr;
	if (!viewer) {
		return false;
	}
	BeginGathering();
	GatherActors();

	const TMoment now = GetGameTime();
	const i32 viewRoom = viewer->GetRoomNumber();
	BBox view;
	i32 seen[MAX_ROOMS];
	m_PassStatistics.roomsVisible = gm->pWorld->CollectRooms(viewRoom, &viewer->GetViewBox(view), seen);
	for (i32 i = 0; i < m_PassStatistics.roomsVisible; i++) {
		m_Rooms[seen[i]].m_nVisibleUntil = now + 1;
	}
	for (i32 room = 0; room < m_nRooms; room++) {
		if (m_Rooms[room].IsVisible()) {
			GatherRoom(m_Rooms[room]);
			m_PassStatistics.roomsGathered++;
		}
	}
	if (viewRoom >= 0 && viewRoom < m_nRooms) {
		GatherViewedFrom(m_Rooms[viewRoom]);
	}
	return FinishGathering();
}

bool CEntityManager::IsPausedMP() const {
	return g_gamemode && m_bPausedMP;
}

bool CEntityManager::GatherRelevantMP() {
	m_nAlwaysSentEnd = m_nAlwaysSentStart;
	if (!m_pClients || m_pClients->GetUsedCount() == 0) {
		return false;
	}
	BeginGathering();
	if (m_bPausedMP) {
		// Animations follow the host's clock, which goes on. Lifts and doors would leap ahead after the pause.
		for (CEntity* entity : m_Entities) {
			for (TAnimChannelState& channel : entity->channels) {
				RebaseAnimation(channel);
			}
		}
		return true;
	}
	GatherActors();
	for (i32 room = 0; room < m_nRooms; room++) {
		GatherRoom(m_Rooms[room]);
		m_PassStatistics.roomsGathered++;
	}
	for (i32 room = 0; room < m_nRooms; room++) {
		GatherViewedFrom(m_Rooms[room]);
	}
	return FinishGathering();
}

void CEntityManager::BeginGathering() {
	m_pUpdateList = m_pModelList = nullptr;
	m_pJointHead = m_pJointTail = nullptr;
	m_pPhysicHead = m_pPhysicTail = nullptr;
	m_PassStatistics = {};
}

// The steps that games of one player and of several have in common.
bool CEntityManager::FinishGathering() {
	GatherBroadcastTargets();
	GatherWoken();
	GatherClients();
	GatherPhysics();
	TPassStatistics& count = m_PassStatistics;
	count.total = count.fromActors + count.fromWakeList + count.fromRooms + count.fromBroadcasts + count.fromPhysics;
	JoinPassLists();
	return true;
}

void CEntityManager::GatherActors() {
	if (!g_pAIManager) {
		return;
	}
	for (i32 i : g_pAIManager->m_Monsters) {
		CMonster* actor = g_pAIManager->m_Monsters[i];
		if (!(actor->m_dwState & ESB_DYING)) {
			m_PassStatistics.fromActors += AddToFramePass(actor);
		}
	}
}

// Doors, triggers and similar entities are idle most of the time, and a level has hundreds of them. Without an event, an
// animation, a timer and a leader, an update would do nothing. Entities that wait for something are in the wake list.
static bool IsAtRest(CEntity& entity) {
	static constexpr u32 PLACED = ET_TRIGGER | ET_DOOR | ET_DOOREX | ET_SWITCH | ET_DIRECTOR | ET_CUSTOM;
	static constexpr u32 BUSY = ESB_CHANGED_BY_EVENT | ESB_DELETED | ESB_TRACE_WATER;
	if (!(entity.m_dwType & PLACED) || (entity.m_dwState & BUSY) || entity.GetQueuedCount() > 0) {
		return false;
	}
	const bool plays = !(entity.dwFlags & EF_NO_MODEL_ANIMATION) && !(entity.channels[0].finished && entity.IsAnimDone());
	const bool isLed = entity.m_Link.Get() || entity.m_Owner.Get() || (entity.m_pModel && entity.m_pModel->GetParent());
	const bool looksRound = entity.m_dwType == ET_DOOREX && game_door_alwaysopen;
	return !plays && !isLed && !looksRound && entity.m_dwLoopTimer == NEVER;
}

void CEntityManager::GatherRoom(CRoom& room) {
	for (i32 list : {RL_PVS, RL_TOUCH}) {
		for (CEntity* entity = room.m_pListHead[list]; entity; entity = entity->m_pListNext[list]) {
			if (!IsAtRest(*entity)) {
				m_PassStatistics.fromRooms += AddToFramePass(entity);
			}
		}
	}
	for (CRoom::ViewNode* node = room.m_ViewLists[RVL_LOCATED_IN].head; node; node = node->next) {
		if (node->entity->m_dwListMask & RLB_PVS) {
			m_PassStatistics.fromRooms += AddToFramePass(node->entity);
		}
	}
}

void CEntityManager::GatherViewedFrom(const CRoom& room) {
	for (CRoom::ViewNode* node = room.m_ViewLists[RVL_VIEWED_FROM].head; node; node = node->next) {
		if (node->entity->m_dwListMask & RLB_PVS) {
			m_PassStatistics.fromRooms += AddToFramePass(node->entity);
		}
	}
}

void CEntityManager::GatherBroadcastTargets() {
	u32 types = 0;
	for (i32 i = m_Broadcasts.head; i != m_Broadcasts.tail; i = (i + 1) % TBroadcastRing::CAPACITY) {
		types |= m_Broadcasts.entries[i].typeMask;
	}
	for (; types; types &= types - 1) {
		for (CEntity* entity = m_pTypeHead[std::countr_zero(types)]; entity; entity = entity->m_pTypeNext) {
			m_PassStatistics.fromBroadcasts += AddToFramePass(entity);
		}
	}
}

void CEntityManager::GatherWoken() {
	for (i32 record = m_WakeList.GetFirst(), next; record != -1; record = next) {
		next = m_WakeList.GetNext(record);
		CEntity* entity = GetEntityAt(m_WakeList[record].entity);
		if (entity) {
			m_PassStatistics.fromWakeList += AddToFramePass(entity);
			if (m_WakeList[record].wakeTime > GetGameTime()) {
				continue;
			}
			entity->m_nWakeRecord = -1;
		}
		m_WakeList.Release(record);
	}
}

void CEntityManager::GatherClients() {
	for (CEntity* player : m_pClients->GetPlayers()) {
		m_PassStatistics.fromActors += AddToFramePass(player);
	}
}

// Adds the bodies that woke up and the objects that were hit in the physics steps since the last frame.
void CEntityManager::GatherPhysics() {
	if (g_pPhysicThread) {
		for (i32 i = 0; i < g_pPhysicThread->m_nActivatedCount; i++) {
			if (CPhysic* physic = CPhysic::From(g_pPhysicThread->m_ActivatedEntities[i])) {
				physic->m_dwPhysicFlags2 &= ~EPHF2_ACTIVATED;
				m_PassStatistics.fromPhysics += AddToFramePass(physic);
			}
		}
		g_pPhysicThread->m_nActivatedCount = 0;
	}
	PhysicProcessPendingHits();
}
