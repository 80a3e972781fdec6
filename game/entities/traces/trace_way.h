// Finds the entities that may stand in the way of a trace.
#pragma once

#include "game/entities/rooms/entity_boxes.h"
#include "game/entities/traces/entity_walk.h"
#include "game/entities/traces/trace_request.h"

// Finds what stands in the way, and tests four boxes at once.
class TraceWay {
public:
	// The request's sweep bounds must be known.
	explicit TraceWay(const TraceRequest& request);

	// A bit for each entity of the block that is in the way and has one of the request's types.
	u32 Choose(const TBoxBlock& block) const;
	// Whether the box of a whole room is in the way.
	bool Meets(const BBox& box) const;

private:
	Int4 IsNear(const TBoxBlock& block, i32 i) const;
	Int4 Crosses(const TBoxBlock& block, i32 i) const;

	CentredSegment m_Segment;   // of the moving point
	BBox m_Body;                // around that point, slightly enlarged
	Float4 m_Min, m_Max;        // the corners of the bounds, up to where the level stops the trace
	Float4 m_Low[3], m_High[3]; // the same for each axis, repeated four times
	Int4 m_Types;
	f32 m_fTurnedReach; // how much farther turned boxes reach
};

// Calls enter(room) with the number of each room whose entities may stand in the way.
template <class Enter>
void WalkRoomsOnWay(const TraceRequest& request, const TraceWay& way, Enter enter) {
	WalkRoomsNear(*g_pEM, request.sweepBounds, RB_COUNTED, [&](CRoom& room) {
		// Testing a single entity is as fast as testing the room.
		if (room.m_nCountedEntities == 1 || way.Meets(room.m_CountedBox)) {
			enter(i32(&room - g_pEM->m_Rooms));
		}
		return true;
	});
}
