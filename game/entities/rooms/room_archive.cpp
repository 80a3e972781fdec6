// Saves and loads a room, after the entities that stand in it.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/rooms/packed_rooms.h"
#include "game/physics/world/stepper.h"

static void ArchiveCount(i32& value, CMedia& media) {
	media.ArchiveUnsigned(value);
	media.Require(value >= 0 && value <= MAX_ENTITIES, "number of entities in a room");
}

void CRoom::Archive(CMedia& media) {
	media.Mark("CRoom");
	CPhysicBase::Archive(media);
	media.ArchiveSigned(m_dwFlags);
	media.Archive(m_RoomBox);
	media.Archive(m_EntityBox);
	media.Archive(m_CountedBox);
	media.Archive(m_TouchBox);
	g_PackedRooms.Renew(*this);
	PhysicArchiveSpacePtr(m_pSpace, media);
	media.ArchiveUnsigned(m_nSpaceUsers);
	m_nSpaceUsers = std::clamp(m_nSpaceUsers, 0, 1 << 20);
	media.ArchiveUnsigned(m_nSecondCounter);
	media.Archive(m_nReserved);
	media.ArchiveUnsigned(m_nModelHandle);
	ArchiveEntList(media, m_ViewLists[RVL_VIEWED_FROM]);
	ArchiveEntList(media, m_ViewLists[RVL_LOCATED_IN]);
	ArchiveGameTime(media, m_nVisibleUntil);
	ArchiveCount(m_nFilteredCounter, media);
	ArchiveCount(m_nCountedEntities, media);
	ArchiveCount(m_nTouchCount, media);
	g_pEM->ArchiveEntityPtr(m_pFirstEntity, media);
	g_pEM->ArchiveEntityPtr(m_pLastEntity, media);
	for (i32 list = 0; list < ROOM_LIST_COUNT; list++) {
		g_pEM->ArchiveEntityPtr(m_pListHead[list], media);
		g_pEM->ArchiveEntityPtr(m_pListTail[list], media);
		ArchiveCount(m_nListCount[list], media);
	}
}

static void SaveViewList(CMedia& media, const CRoom::ViewList& list) {
	for (const CRoom::ViewNode* node = list.head; node; node = node->next) {
		if (!node->entity) {
			gm->Error(2, "CRoom::ArchiveEntList saving error line %d", 397);
			continue;
		}
		u32 index = u32(node->entity->dwNumber);
		media.Archive(index);
	}
	u32 end = NO_ENTITY;
	media.Archive(end);
}

void CRoom::LoadViewList(CMedia& media, ViewList& list) {
	FreeViewList(list);
	while (true) {
		u32 index = NO_ENTITY;
		media.Archive(index);
		if (media.failed || index == u32(NO_ENTITY)) {
			return;
		}
		CEntity* entity = g_pEM->GetEntityAt(i32(index));
		if (!entity) {
			gm->Error(2, "CRoom::ArchiveEntList loading error line %d", 419);
			media.failed = index > u32(NO_ENTITY);
			continue;
		}
		ViewNode* node = MakeObject<ViewNode>(TAG_LEVEL, ViewNode{entity, nullptr});
		if (!node) {
			media.failed = true;
			return;
		}
		(list.tail ? list.tail->next : list.head) = node;
		list.tail = node;
		list.count++;
	}
}

void CRoom::ArchiveEntList(CMedia& media, ViewList& list) {
	media.Mark("<ArchiveEntList BEGIN>");
	if (media.saving) {
		SaveViewList(media, list);
	} else {
		LoadViewList(media, list);
	}
	media.Mark("<ArchiveEntList END>");
}
