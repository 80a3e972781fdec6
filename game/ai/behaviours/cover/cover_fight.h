// Tools for all behaviours that fight from cover.
#pragma once

#include "engine/types.h"

class CActor;
class CAttackBrain;
struct TNavNode;

// Whether he stands too high above the ground of the node to be covered there.
bool IsAboveCover(const CActor& actor, const TNavNode& node);
// The attack type of the first gun that is ready: submachine gun, rifle or pistol; EAT_UNDEFINED without one.
i32 FindReadyGun(const CAttackBrain& brain);
// The same as a mask of attack types; 0 when there is none.
u32 GetReadyGunMask(const CAttackBrain& brain);
// How far the enemy's line of fire passes from the middle of his body; very far without an enemy.
f32 GetAimMissDistance(CActor& actor);
// Lets his squad know of his enemy again, as if a friend had told it. The visibility is in per cent.
void ReportEnemy(CActor& actor, i32 visibility);
// Call this when he leaves his cover and has forgotten an enemy who is still near.
void ReportForgottenEnemy(CActor& actor);
