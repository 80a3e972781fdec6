// Everything near a place or along a way, for code that traces there more than once.
#pragma once

#include "game/entities/rooms/entity_boxes.h"

struct TraceRequest;

// Make one on the stack and name it in the requests. The results are the same, but only the first request gathers what is
// near. The others test just that, until something moves.
class TraceSurroundings {
public:
	// Serves traces that begin and end at most that far from either point, along each axis, with bodies that fit into the
	// given one. Other traces, and traces in a large crowd, run as if there were no surroundings.
	TraceSurroundings(const QVec3& from, const QVec3& to, f32 apart, const BBox& body);

	// Whether the request can be answered from here. Gathers again if necessary.
	bool Serves(const TraceRequest& request);

	// Calls visit(block, near) for each block with something near, which has a bit in the second argument.
	template <class Visit>
	void Walk(Visit visit) const {
		for (i32 i = 0; i < m_nBlocks; i++) {
			visit(*m_Blocks[i].block, m_Blocks[i].near);
		}
	}

private:
	static constexpr i32 MOST_BLOCKS = 32;
	struct NearBlock {
		const TBoxBlock* block;
		u32 near;
	};

	void Gather();

	QVec3 m_vFrom, m_vTo, m_vApart;
	BBox m_Body;
	u32 m_nChanges = 0;    // value of CEntityBoxes::GetChanges() when they were gathered, 0 before
	bool m_bWhole = false; // everything near has fitted in
	i32 m_nBlocks = 0;
	NearBlock m_Blocks[MOST_BLOCKS];
};
