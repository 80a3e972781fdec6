#include "game/core/level_trace.h"

#include "engine/game_import.h"
#include "engine/world.h"

TraceResult TraceLevel(const QVec3& start, const QVec3& end, i32 mask, const BBox& box) {
	TraceResult result{};
	result.room = -1;
	gm->pWorld->Trace(&result, &start, &end, &box, mask);
	return result;
}

i32 FindEnteredRoom(const QVec3& start, const QVec3& end) {
	const TraceResult way = TraceLevel(start, end, TRACE_ROOMS);
	return way.fraction < 1 && way.room >= 0 ? way.room : -1;
}
