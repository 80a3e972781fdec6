/*
 * Remembers which blocks of entity boxes lie near two points and the way between them, so that
 * repeated traces need not search the rooms. Serves checks that a request fits the limits and
 * gathers again when the change counter differs; only after it returns true may Walk be used.
 */
#include "game/entities/traces/trace_surroundings.h"

#include "game/entities/traces/trace_way.h"

TraceSurroundings::TraceSurroundings(const QVec3& from, const QVec3& to, f32 apart, const BBox& body)
	: m_vFrom(from), m_vTo(to), m_vApart{apart, apart, apart}, m_Body(body) {}

bool TraceSurroundings::Serves(const TraceRequest& request) {
	const BBox from = {m_vFrom - m_vApart, m_vFrom + m_vApart}, to = {m_vTo - m_vApart, m_vTo + m_vApart};
	// Each end may be near either point, so reversed and short traces pass too.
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
	WalkRoomsOnWay(request, way, [&](i32 room) {
		g_pEM->m_Boxes.Walk(room, [&](const TBoxBlock& block) {
			const u32 near = way.Choose(block, FindAll(block));
			if (near && m_nBlocks < MOST_BLOCKS) {
				m_Blocks[m_nBlocks++] = {&block, near};
			} else if (near) {
				// The list is incomplete now, so Serves refuses until the boxes change.
				m_bWhole = false;
			}
		});
	});
	m_nChanges = g_pEM->m_Boxes.GetChanges();
}
