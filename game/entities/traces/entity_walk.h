// Iterates over the entities near a place.
#pragma once

#include <bit>

#include "engine/math/box.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/rooms/packed_rooms.h"

inline bool IsRoomNear(CRoom& room, const BBox& box, RoomBox which) {
	if (room.m_dwFlags & RF_BOUNDS_OUT_OF_DATE) {
		room.UpdateBounds();
	}
	if (which == RB_TOUCH && (room.m_dwFlags & RF_TOUCH_BOX_OUT_OF_DATE)) {
		room.UpdateTouchBox();
	}
	static constexpr BBox CRoom::*BOXES[ROOM_BOX_COUNT] = {&CRoom::m_EntityBox, &CRoom::m_CountedBox, &CRoom::m_TouchBox};
	return BBoxOverlaps(room.*BOXES[which], box);
}

// Calls enter(room) for every room whose box overlaps the given one, until a call returns false.
template <class Enter>
void WalkRoomsNear(CEntityManager& em, const BBox& box, RoomBox which, Enter enter) {
	g_PackedRooms.Walk(which, box,
	                   [&](i32 i) { return i < em.m_nRooms && (!IsRoomNear(em.m_Rooms[i], box, which) || enter(em.m_Rooms[i])); });
}

// Calls visit(entity) for every entity in these rooms, until a call returns false. The call must not take entities out of
// their rooms.
template <class Visit>
void WalkEntitiesNear(CEntityManager& em, const BBox& box, Visit visit) {
	WalkRoomsNear(em, box, RB_ENTITIES, [&](CRoom& room) {
		for (CEntity* entity = room.m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
			if (!visit(entity)) {
				return false;
			}
		}
		return true;
	});
}

// Calls visit(entity) for every entity whose box may overlap the given one, in no particular order. Every shot and every
// moving door needs this, even in crowded rooms.
template <class Visit>
void WalkBoxesNear(CEntityManager& em, const BBox& box, Visit visit) {
	WalkRoomsNear(em, box, RB_ENTITIES, [&](CRoom& room) {
		em.m_Boxes.Walk(i32(&room - em.m_Rooms), [&](const TBoxBlock& block) {
			for (u32 near = block.FindOverlapping(box); near; near &= near - 1) {
				visit(block.entities[std::countr_zero(near)]);
			}
		});
		return true;
	});
}
