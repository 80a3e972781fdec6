#include "game/entities/manager/entity_list_check.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "game/core/bits.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// The neighbours of an entity in one of its lists.
struct Links {
	const CEntity* next;
	const CEntity* previous;
};

// The length of a list. If its links contradict each other, the result is so far below 0 that no other list can make up for
// it.
template <class GetLinks, class Belongs>
static i32 Measure(const CEntity* head, const CEntity* tail, GetLinks getLinks, Belongs belongs) {
	static constexpr i32 BROKEN = -1000000;
	i32 length = 0;
	const CEntity* last = nullptr;
	for (const CEntity* entity = head; entity; length++) {
		const Links links = getLinks(*entity);
		// No entity can occur twice: the second time, its previous entity would be a different one.
		if (links.previous != last || g_pEM->GetEntityAt(entity->dwNumber) != entity || !belongs(*entity)) {
			return BROKEN;
		}
		last = entity;
		entity = links.next;
	}
	return last == tail ? length : BROKEN;
}

static i32 MeasureRoom(const CRoom& room, i32 number) {
	i32 length = Measure(
		room.m_pFirstEntity, room.m_pLastEntity,
		[](const CEntity& entity) {
			return Links{entity.m_pRoomNext, entity.m_pRoomPrev};
		},
		[number](const CEntity& entity) { return entity.m_nListRoom == number; });
	for (i32 list = 0; list < ROOM_LIST_COUNT; list++) {
		length += Measure(
			room.m_pListHead[list], room.m_pListTail[list],
			[list](const CEntity& entity) {
				return Links{entity.m_pListNext[list], entity.m_pListPrev[list]};
			},
			[=](const CEntity& entity) { return entity.m_nListRoom == number && (entity.m_dwListMask & 1u << list); });
	}
	return length;
}

static i32 MeasureType(const CEntityManager& em, i32 bit) {
	return Measure(
		em.m_pTypeHead[bit], em.m_pTypeTail[bit],
		[](const CEntity& entity) {
			return Links{entity.m_pTypeNext, entity.m_pTypePrev};
		},
		[bit](const CEntity& entity) { return entity.m_nListRoom != -1 && LowestSetBit(entity.m_dwType) == bit; });
}

bool AreEntityListsWhole(const CEntityManager& em) {
	static constexpr u32 ALL_LISTS = (1u << ROOM_LIST_COUNT) - 1;
	i32 missing = 0;
	for (const CEntity* entity : em.m_Entities) {
		if (entity->m_nListRoom != -1) {
			missing += 2 + std::popcount(entity->m_dwListMask & ALL_LISTS); // the lists of its room, its type and the categories
		}
	}
	for (i32 room = 0; room < MAX_ROOMS; room++) {
		missing -= MeasureRoom(em.m_Rooms[room], room);
	}
	for (i32 bit = 0; bit < 32; bit++) {
		missing -= MeasureType(em, bit);
	}
	return missing == 0;
}

void ForgetEntityLists(CEntityManager& em) {
	for (CEntity* entity : em.m_Entities) {
		entity->m_nListRoom = entity->m_nBoxPlace = -1;
	}
	for (CRoom& room : em.m_Rooms) {
		room.m_pFirstEntity = room.m_pLastEntity = nullptr;
		std::fill_n(room.m_pListHead, ROOM_LIST_COUNT, nullptr);
		std::fill_n(room.m_pListTail, ROOM_LIST_COUNT, nullptr);
		std::fill_n(room.m_nListCount, ROOM_LIST_COUNT, 0);
		room.m_nCountedEntities = 0;
	}
	em.m_Boxes.Reset();
	std::fill_n(em.m_pTypeHead, 32, nullptr);
	std::fill_n(em.m_pTypeTail, 32, nullptr);
}

void RebuildEntityLists(CEntityManager& em) {
	std::vector<CEntity*> linked;
	for (CEntity* entity : em.m_Entities) {
		if (entity->m_nListRoom != -1) {
			linked.push_back(entity);
		}
	}
	ForgetEntityLists(em);
	for (CEntity* entity : linked) {
		em.LinkToRooms(entity);
	}
}
