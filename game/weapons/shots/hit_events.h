// What shots, blasts and strikes send to those they hit.
#pragma once

#include "engine/types.h"
#include "game/core/events/event.h"

class CEntity;
class CMonster;
struct TCameraKickInfo;

// How a physics object takes a push.
enum PhysicPushKind : i32 {
	PPK_SHOT = 4, // with 1 or 0x20 it counts as a hit of the object, the latter as a heavy one
	PPK_SHOT_HIT = 5,
	PPK_HEAVY_HIT = 0x24,
	PPK_KNIFE = 8,
	PPK_HEAVY_PUSH = 0x10,
	PPK_BLAST = 0x12
};

void PostPhysicPush(CEntity& target, i32 attacker, f32 force, const QVec3& at, const QVec3& from, i32 body, i32 kind);
// Along the way of the shot.
void PostCameraKick(CEntity& target, const QVec3& way, f32 distance, const TCameraKickInfo& kick);
// A draw that says whether the kick comes.
bool RollCameraKick(const TCameraKickInfo& kick);

// Actors, players and vehicles; null for all others. CEntity::IsCreature leaves vehicles out, and a ragdoll's GetMonster
// gives the one that it belongs to.
CMonster* GetCreature(CEntity* entity);

// Strong creatures do more damage than their weapons say.
bool IsDoubleDamageShooter(CEntity* shooter);
f32 GetShooterDamageFactor(CEntity* shooter);

// Lets actors within the radius hear the impact; with radius 0 all of them. Impacts close to one another at the same time
// count once. Tells whether anybody was told.
bool ReportShotImpact(CEntity* shooter, const QVec3& point, f32 radius);
