// Which entities may stand in the way of a trace.
#pragma once

#include "game/entities/rooms/entity_boxes.h"
#include "game/entities/traces/entity_walk.h"
#include "game/entities/traces/trace_request.h"

// The way as seen from above, where most entities lie beside it. Four of them are tested at once.
class TraceWay {
public:
	// The request's sweep bounds must be known. The body is the largest that moves there: the request's own box, unless
	// that stands for those of several.
	TraceWay(const TraceRequest& request, const BBox& body);

	// A bit for each entity that may be in the way.
	u32 Choose(const TBoxBlock& block) const;
	// A closer look at one of them, from all sides.
	bool Meets(const TBoxBlock& block, i32 i) const;

private:
	// Each number four times.
	struct Axis {
		Float4 min, max; // as far as the level lets the trace go
		Float4 way, length;
		Float4 middle, size; // these two are doubled
	};

	static Axis MakeAxis(f32 min, f32 max, f32 way, f32 middle, f32 size);
	Int4 Crosses(const TBoxBlock& block, i32 i) const;

	CentredSegment m_Segment; // of the moving point
	BBox m_Body;              // around it, a little larger
	Float4 m_Min, m_Max;      // the corners of the bounds
	Axis m_X, m_Z;
	Float4 m_TurnedReach; // how much farther turned boxes reach, doubled
};

// Whether the room's entities may stand in the way.
inline bool IsOnWay(const TraceRequest& request, CRoom& room) {
	// A single entity is as quickly tested as the room.
	return IsRoomNear(room, request.sweepBounds, &CRoom::m_CountedBox) &&
	       (room.m_nCountedEntities == 1 || DoesTraceMeetBox(request, room.m_CountedBox));
}

// Calls enter(room) with the numbers of those rooms.
template <class Enter>
void WalkRoomsOnWay(const TraceRequest& request, Enter enter) {
	for (i32 room = 0; room < g_pEM->m_nRooms; room++) {
		if (IsOnWay(request, g_pEM->m_Rooms[room])) {
			enter(room);
		}
	}
}
