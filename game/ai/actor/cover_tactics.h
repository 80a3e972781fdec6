// Places that give cover, for whoever comes first.
#pragma once

#include "engine/types.h"

struct TNavNode;

// The first tactic of a cover node that nobody has taken, with one of the flags of the mask; -1 without one.
i32 FindFreeTactic(const TNavNode& node, u32 tacticMask);
// The same among those that face the direction, which has length 1, within 45 degrees.
i32 FindFreeTacticToward(const TNavNode& node, const QVec3& direction, u32 tacticMask);
