#include "game/entities/traces/trace_surroundings.h"

#include <bit>

#include "game/entities/traces/trace_way.h"

TraceSurroundings::TraceSurroundings(const QVec3& from, const QVec3& to, f32 apart, const BBox& body)
	: m_vFrom(from), m_vTo(to), m_vApart{apart, apart, apart}, m_Body(body) {}

bool TraceSurroundings::Serves(const TraceRequest& request) {
	const BBox from = {m_vFrom - m_vApart, m_vFrom + m_vApart}, to = {m_vTo - m_vApart, m_vTo + m_vApart};
	for (const QVec3* end : {request.start, request.end}) {
		if (!BBoxContainsPoint(from, *end) && !BBoxContainsPoint(to, *end)) {
			return false;
		}
	}
	if (!BBoxContainsPoint(m_Body, request.box->min) || !BBoxContainsPoint(m_Body, request.box->max)) {
		return false;
	}
	if (m_nChanges != g_pEM->m_Boxes.GetChanges()) {
		Gather();
	}
	return m_bWhole;
}

// A body that fills the whole way meets everything that a single trace can meet.
void TraceSurroundings::Gather() {
	const BBox whole = {m_Body.min - m_vApart, m_Body.max + m_vApart};
	TraceRequest request;
	request.start = &m_vFrom;
	request.end = &m_vTo;
	request.box = &whole;
	request.sweepBounds = BBoxSweep(m_vFrom, m_vTo, whole);
	const TraceWay way(request, m_Body);
	m_nBlocks = 0;
	m_bWhole = true;
	WalkRoomsOnWay(request, [&](i32 room) {
		g_pEM->m_Boxes.Walk(room, [&](const TBoxBlock& block) {
			for (u32 chosen = way.Choose(block); chosen; chosen &= chosen - 1) {
				m_bWhole &= Add(room, block, std::countr_zero(chosen));
			}
		});
	});
	m_nChanges = g_pEM->m_Boxes.GetChanges();
}

bool TraceSurroundings::Add(i32 room, const TBoxBlock& from, i32 i) {
	if (m_nBlocks == 0 || m_Rooms[m_nBlocks - 1] != room || m_Blocks[m_nBlocks - 1].count == TBoxBlock::CAPACITY) {
		if (m_nBlocks == MOST_BLOCKS) {
			return false;
		}
		m_Rooms[m_nBlocks] = room;
		m_Blocks[m_nBlocks++].count = 0;
	}
	m_Blocks[m_nBlocks - 1].Add(from.entities[i], from.GetBox(i), from.GetType(i), from.GetReach(i));
	return true;
}
