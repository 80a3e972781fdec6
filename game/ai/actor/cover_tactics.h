// Places that give cover, for whoever comes first.
#pragma once

#include "engine/types.h"

class CActor;
struct TNavNode;

// The first tactic of a cover node that nobody has taken, with one of the flags of the mask; -1 without one.
i32 FindFreeTactic(const TNavNode& node, u32 tacticMask);
// The same among those that face the direction, which has length 1, within 45 degrees.
i32 FindFreeTacticToward(const TNavNode& node, const QVec3& direction, u32 tacticMask);
// The kinds of cover for which the actor has the animations, as tactic flags, and those flags that his cover mustn't have.
u32 GetPossibleSafers(const CActor& actor);
u32 GetImpossibleSafers(const CActor& actor);
// From a node to the point that keeps its distance from the wall in that direction; nothing when there is none near.
QVec3 ComputeWallShift(const QVec3& direction, const QVec3& start);
