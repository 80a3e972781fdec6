// Finds the entities that may stand in the way of a trace.
#pragma once

#include "game/entities/rooms/entity_boxes.h"
#include "game/entities/traces/entity_walk.h"
#include "game/entities/traces/trace_request.h"

// The way as seen from above, because most entities lie beside it. Tests four of them at once.
class TraceWay {
public:
	// The request's sweep bounds must be known. The body is the largest one that moves there: usually the request's own
	// box.
	TraceWay(const TraceRequest& request, const BBox& body);

	// A bit for each entity that may be in the way.
	u32 Choose(const TBoxBlock& block) const;
	// A closer test of a single entity, from all sides.
	bool Meets(const TBoxBlock& block, i32 i) const;

private:
	// Each number, repeated four times.
	struct Axis {
		Float4 min, max; // up to where the level stops the trace
		Float4 way, length;
		Float4 middle, size; // both doubled
	};

	static Axis MakeAxis(f32 min, f32 max, f32 way, f32 middle, f32 size);
	Int4 Crosses(const TBoxBlock& block, i32 i) const;

	CentredSegment m_Segment; // of the moving point
	BBox m_Body;              // around that point, slightly enlarged
	Float4 m_Min, m_Max;      // the corners of the bounds
	Axis m_X, m_Z;
	Float4 m_TurnedReach; // how much farther turned boxes reach, doubled
};

// Whether the room's entities may stand in the way.
inline bool IsOnWay(const TraceRequest& request, CRoom& room) {
	// Testing a single entity is as fast as testing the room.
	return IsRoomNear(room, request.sweepBounds, &CRoom::m_CountedBox) &&
	       (room.m_nCountedEntities == 1 || DoesTraceMeetBox(request, room.m_CountedBox));
}

// Calls enter(room) with the number of each such room.
template <class Enter>
void WalkRoomsOnWay(const TraceRequest& request, Enter enter) {
	for (i32 room = 0; room < g_pEM->m_nRooms; room++) {
		if (IsOnWay(request, g_pEM->m_Rooms[room])) {
			enter(room);
		}
	}
}
