// Explosions: damage, pushes and noise around a point.
#pragma once

#include "engine/types.h"

class CEntity;

// This only posts events, which their receivers handle in their own updates. Entities are named by index, or NO_ENTITY.
// With -1 the last three values follow the general rules.
void RadiusDamage(const QVec3& origin, f32 radius, f32 damage, f32 force, i32 meansOfDeath, i32 inflictor, i32 attacker, i32 ignored,
                  f32 creaturePush, f32 playerDamage, f32 playerEnergyDrain);
// An explosion around an entity, which is both inflictor and attacker.
void RadiusDamageAtEntity(f32 radius, f32 damage, f32 force, i32 meansOfDeath, CEntity* entity, i32 ignored, f32 creaturePush,
                          f32 playerDamage, f32 playerEnergyDrain);
