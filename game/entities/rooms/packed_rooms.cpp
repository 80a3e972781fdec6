#include "game/entities/rooms/packed_rooms.h"

#include "game/entities/manager/entity_manager.h"

CPackedRooms g_PackedRooms;

void CPackedRooms::Renew(const CRoom& room) {
	const i32 number = i32(&room - g_pEM->m_Rooms), place = number % 4;
	const auto set = [&](RoomBox which, const BBox& box, u32 outOfDate) {
		const BBox& known = room.m_dwFlags & outOfDate ? EVERYWHERE : box;
		for (i32 axis = 0; axis < 3; axis++) {
			m_Boxes[which][number / 4].min[axis][place] = Component(known.min, axis);
			m_Boxes[which][number / 4].max[axis][place] = Component(known.max, axis);
		}
	};
	set(RB_ENTITIES, room.m_EntityBox, RF_BOUNDS_OUT_OF_DATE);
	set(RB_COUNTED, room.m_CountedBox, RF_BOUNDS_OUT_OF_DATE);
	set(RB_TOUCH, room.m_TouchBox, RF_BOUNDS_OUT_OF_DATE | RF_TOUCH_BOX_OUT_OF_DATE);
}
