// The boxes of all rooms, packed so that four can be compared at a time. Every trace and everything that moves asks which rooms
// are near.
#pragma once

#include <bit>

#include "engine/math/box.h"
#include "engine/math/four_floats.h"

class CRoom;

enum RoomBox : i32 {
	RB_ENTITIES, // around all entities
	RB_COUNTED,  // around those that are solid and visible
	RB_TOUCH,    // around the touch list
	ROOM_BOX_COUNT,
};

class CPackedRooms {
public:
	// Call this after each change of the room's boxes, or of the flags that tell whether these are up to date.
	void Renew(const CRoom& room);
	// Calls visit(number) for each room whose box overlaps the given one or is out of date, until a call returns false.
	template <class Visit>
	void Walk(RoomBox which, const BBox& box, Visit visit) const {
		const Float4 minX = Four(box.min.x), minY = Four(box.min.y), minZ = Four(box.min.z);
		const Float4 maxX = Four(box.max.x), maxY = Four(box.max.y), maxZ = Four(box.max.z);
		for (i32 four = 0; four < MAX_ROOMS / 4; four++) {
			const Boxes& rooms = m_Boxes[which][four];
			const Int4 isNear = (rooms.min[0] <= maxX) & (rooms.max[0] >= minX) & (rooms.min[1] <= maxY) & (rooms.max[1] >= minY) &
			                    (rooms.min[2] <= maxZ) & (rooms.max[2] >= minZ);
			for (u32 near = GetBits(isNear); near; near &= near - 1) {
				if (!visit(four * 4 + std::countr_zero(near))) {
					return;
				}
			}
		}
	}

private:
	static Float4 Four(f32 value) { return Float4{value, value, value, value}; }

	struct Boxes {
		Float4 min[3], max[3];
	};
	Boxes m_Boxes[ROOM_BOX_COUNT][MAX_ROOMS / 4] = {}; // of four rooms each
};

extern CPackedRooms g_PackedRooms;
