// The events that shots, blasts and strikes send to their targets.
#pragma once

#include "engine/types.h"
#include "game/core/events/event.h"

class CEntity;
class CMonster;
struct TCameraKickInfo;

// How a physics object takes a push.
enum PhysicPushKind : i32 {
	PPK_SHOT = 4, // together with 1 it counts as a hit of the object, with 0x20 as a heavy one
	PPK_SHOT_HIT = 5,
	PPK_HEAVY_HIT = 0x24,
	PPK_KNIFE = 8,
	PPK_HEAVY_PUSH = 0x10,
	PPK_BLAST = 0x12
};

void PostPhysicPush(CEntity& target, i32 attacker, f32 force, const QVec3& at, const QVec3& from, i32 body, i32 kind);
// Kicks the view in the direction of the shot.
void PostCameraKick(CEntity& target, const QVec3& way, f32 distance, const TCameraKickInfo& kick);
// Decides at random whether the view is kicked.
bool RollCameraKick(const TCameraKickInfo& kick);

// The actor, player or vehicle; null for all other entities. By contrast CEntity::IsCreature leaves out vehicles, and a
// ragdoll's GetMonster gives the creature that it belongs to.
CMonster* GetCreature(CEntity* entity);

// Strong creatures do more damage than their weapons.
bool IsDoubleDamageShooter(CEntity* shooter);
f32 GetShooterDamageFactor(CEntity* shooter);

// Lets actors within the radius hear the impact, or all actors with radius 0. Impacts that are close together in place and
// time count once. Returns whether anybody was told.
bool ReportShotImpact(CEntity* shooter, const QVec3& point, f32 radius);
// A loaded game comes to the same moments again, and its shots have to be heard there, too.
void ForgetShotImpacts();
