// The distance between two places along the ground graph, for code that needs no path.
#pragma once

#include "engine/types.h"

struct TNavNode;

// The lengths are sums of the straight ways between the nodes; -1 without a way. Locks don't count, and
// fake links only when they are allowed.
f32 PathLength(TNavNode* start, TNavNode* goal, bool allowFakeLinks);
// Between the nodes nearest to two positions.
f32 PathLengthToPosition(const QVec3& from, const QVec3& to, bool allowFakeLinks);
// Within a limit, for which each link counts as often as it had bad passes. There is no way through locked doors.
f32 PathLengthLimited(TNavNode* start, TNavNode* goal, f32 limit, bool allowFakeLinks);
// The same without fake links and without links that have the given flags.
f32 PathLengthLimitedFlags(TNavNode* start, TNavNode* goal, f32 limit, u32 forbiddenLinks);
