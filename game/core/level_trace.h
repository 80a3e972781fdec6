// Traces through the geometry of the level, past all entities.
#pragma once

#include "engine/trace_records.h"

// Moves a point, or the box around it, until a face stops it. The mask consists of SkipBits, or is a TraceMask.
TraceResult TraceLevel(const QVec3& start, const QVec3& end, i32 mask = 0, const BBox& box = {});
// The room that a point enters on its way; -1 when it stays in its room.
i32 FindEnteredRoom(const QVec3& start, const QVec3& end);
