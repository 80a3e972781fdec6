// What stands round a place or on a way, for somebody who traces there more than once.
#pragma once

#include "game/entities/rooms/entity_boxes.h"

struct TraceRequest;

// Make one on the stack and name it in the requests. They find the same as without it, but the first of them gathers what
// is near, and the others look only at that, until something has moved.
class TraceSurroundings {
public:
	// Serves traces that begin and end at most so far apart from either point, along each axis, with bodies that lie within
	// the given one. Others, and those in too great a crowd, are traced as if there were no surroundings.
	TraceSurroundings(const QVec3& from, const QVec3& to, f32 apart, const BBox& body);

	// Whether the request can be answered from here; gathers anew if need be.
	bool Serves(const TraceRequest& request);

	// Calls visit(room, block) for all that is near, with the number of the room where those of the block stand.
	template <class Visit>
	void Walk(Visit visit) const {
		for (i32 i = 0; i < m_nBlocks; i++) {
			visit(m_Rooms[i], m_Blocks[i]);
		}
	}

private:
	static constexpr i32 MOST_BLOCKS = 6;

	void Gather();
	bool Add(i32 room, const TBoxBlock& from, i32 i);

	QVec3 m_vFrom, m_vTo, m_vApart;
	BBox m_Body;
	u32 m_nChanges = 0;    // CEntityBoxes::GetChanges() when they were gathered, 0 before
	bool m_bWhole = false; // there was room for all
	i32 m_nBlocks = 0;
	i32 m_Rooms[MOST_BLOCKS];
	TBoxBlock m_Blocks[MOST_BLOCKS];
};
