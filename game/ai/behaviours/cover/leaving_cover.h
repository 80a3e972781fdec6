// How an actor leaves his cover: by a step to its side, or running at the enemy.
#pragma once

#include "engine/types.h"

class CActor;
class CBehavior;
class CEntity;
class CTAIBaseBehavior;
struct TNavNode;
struct TNavTactic;

// The horizontal direction, with length 1, in which a soldier in cover steps out to the left. The opposite is to the right.
QVec3 GetLeftOf(const TNavTactic& tactic);
// How far his box reaches to any side.
f32 GetBodyRadius(CEntity& entity);
// Whether a script has carried him elsewhere. His cover may not hold him then, or it would draw him back through the level.
bool IsCarriedOff(const CActor& actor, const TNavNode& cover);

// --- A soldier behind low cover runs at an enemy who comes near ---
// Starts the sub-behaviours that are possible there.
bool StartFromLowCover(CBehavior& behavior);
// Whether he should run now, from his node. The time is that of the next test, which costs a path search.
bool ShouldRushFromCover(CTAIBaseBehavior& behavior, TNavNode* node, f32& nextTest);
// Ends the run when he hasn't reached the enemy by that time, and after the fight. To be called in each frame, with the same flag.
void WatchRushFromCover(CBehavior& behavior, f32 deadline, bool& hasFought);
