// Finds a free place of cover at a node.
#pragma once

#include "engine/types.h"

class CActor;
struct TNavNode;

// The first tactic of a cover node that nobody has taken, with one of the flags of the mask; -1 without one.
i32 FindFreeTactic(const TNavNode& node, u32 tacticMask);
// The same, but only among those that face the direction within 45 degrees. The direction must have length 1.
i32 FindFreeTacticToward(const TNavNode& node, const QVec3& direction, u32 tacticMask);
// The kinds of cover for which the actor has the animations, as tactic flags, and those flags that his cover mustn't have.
u32 GetPossibleSafers(const CActor& actor);
u32 GetImpossibleSafers(const CActor& actor);
// The vector from a node to the point that is far enough from the wall in that direction. Zero when no wall is near.
QVec3 ComputeWallShift(const QVec3& direction, const QVec3& start);
