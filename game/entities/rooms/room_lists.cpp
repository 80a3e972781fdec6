// The room that an entity stands in, and the lists that this changes.
#include <algorithm>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/model.h"
#include "engine/world.h"
#include "game/core/bits.h"
#include "game/core/linked_list.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/rooms/packed_rooms.h"
#include "game/physics/world/physic_cvars.h"

static constexpr i32 ROOM_VOLUME_KIND = 0x2000;

static void ReportRoomNumber(i32 room) {
	gm->Error(2, "Room number (%d) is greater than max allowed (%d). Contact programmers.", room, MAX_ROOMS);
}

using EntitiesOfRoom = TLinkedList<CEntity, &CEntity::m_pRoomNext, &CEntity::m_pRoomPrev>;
using EntitiesOfType = TLinkedList<CEntity, &CEntity::m_pTypeNext, &CEntity::m_pTypePrev>;

void CEntityManager::LinkToRooms(CEntity* entity) {
	if (!entity || GetEntityAt(entity->dwNumber) != entity) {
		return;
	}
	entity->GetCenter(entity->m_vProbePoint);
	const i32 target = std::max(entity->room, -1);
	if (target == entity->m_nListRoom) {
		return;
	}
	if (target >= MAX_ROOMS) {
		ReportRoomNumber(target);
		UnlinkFromRoomLists(entity);
		return;
	}
	m_nRooms = std::max(m_nRooms, target + 1);
	UnlinkFromRoomLists(entity);
	if (target == -1) {
		return;
	}
	CRoom& room = m_Rooms[target];
	EntitiesOfRoom::Append(room.m_pFirstEntity, room.m_pLastEntity, *entity);
	entity->m_nListRoom = target;
	room.m_nCountedEntities += !(entity->dwFlags & EF_NOT_COUNTED);
	const i32 type = LowestSetBit(entity->m_dwType);
	EntitiesOfType::Append(m_pTypeHead[type], m_pTypeTail[type], *entity);
	room.EnterLists(entity);
	m_Boxes.Add(*entity, target);
	room.m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
	g_PackedRooms.Renew(room);
}

void CEntityManager::UnlinkFromRoomLists(CEntity* entity) {
	if (entity->m_nListRoom == -1) {
		return;
	}
	CRoom& room = m_Rooms[entity->m_nListRoom];
	room.LeaveLists(entity);
	m_Boxes.Remove(*entity, entity->m_nListRoom);
	EntitiesOfRoom::Remove(room.m_pFirstEntity, room.m_pLastEntity, *entity);
	room.m_nCountedEntities -= !(entity->dwFlags & EF_NOT_COUNTED);
	entity->m_nListRoom = -1;
	room.m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
	g_PackedRooms.Renew(room);
	const i32 type = LowestSetBit(entity->m_dwType);
	EntitiesOfType::Remove(m_pTypeHead[type], m_pTypeTail[type], *entity);
}

// Each change moves the entity to the end of all the lists that it stays in.
static void ChangeListMask(CEntityManager& em, CEntity* entity, u32 mask) {
	CRoom* room = entity->m_nListRoom == -1 ? nullptr : &em.m_Rooms[entity->m_nListRoom];
	if (room) {
		room->LeaveLists(entity);
	}
	entity->m_dwListMask = mask;
	if (room) {
		room->EnterLists(entity);
	}
}

void CEntityManager::AddEntityToLists(CEntity* entity, u32 bits) {
	ChangeListMask(*this, entity, entity->m_dwListMask | bits);
}

void CEntityManager::RemoveEntityFromLists(CEntity* entity, u32 bits) {
	ChangeListMask(*this, entity, entity->m_dwListMask & ~bits);
}

i32 CEntityManager::FindRoomByName(const char* name) {
	for (i32 room = 0; name && room < m_nRooms; room++) {
		if (!std::strcmp(m_Rooms[room].GetName(), name)) {
			return room;
		}
	}
	return -1;
}

// False when an object stands outside every room, because rooms can't be used in such a level.
static bool CollectRoomVolumes(CEntityManager& em) {
	for (i32 i = 0; IModel* object = gm->pWorld->GetLevelObject(i); i++) {
		const i32 room = object->GetRoom();
		if (room < 0) {
			gm->Error(1, "Object '%s' is not in any room", object->GetName());
			return false;
		}
		if (object->GetKind() != ROOM_VOLUME_KIND) {
			continue;
		}
		if (room >= MAX_ROOMS) {
			ReportRoomNumber(room);
			continue;
		}
		em.m_nRooms = std::max(em.m_nRooms, room + 1);
		em.m_Rooms[room].SetFromLevelObject(room, object);
	}
	return true;
}

static bool IsNamed(const CVarsContainer& words, const char* name) {
	for (i32 i = 0; i < words.count; i++) {
		if (!std::strcmp(words.GetString(i), name)) {
			return true;
		}
	}
	return false;
}

void InitializeAllRooms() {
	CEntityManager& em = *g_pEM;
	em.m_nRooms = 0;
	for (CRoom& room : em.m_Rooms) {
		room.m_RoomBox = CRoom::NO_EXTENT;
	}
	if (!CollectRoomVolumes(em)) {
		return;
	}
	for (i32 i = 0; i < em.m_nRooms; i++) {
		em.m_Rooms[i].WidenBox();
		em.m_Rooms[i].m_RoomBox.max.y += ROOM_HEADROOM;
	}
	CVarsContainer withoutBlood;
	withoutBlood.Tokenize(game_physic_noblood_roomlist.Text());
	for (i32 i = 0; i < em.m_nRooms; i++) {
		CRoom& room = em.m_Rooms[i];
		room.CreateSpace();
		if (IsNamed(withoutBlood, room.GetName())) {
			room.m_dwFlags |= RF_NO_BLOOD;
		}
	}
}
