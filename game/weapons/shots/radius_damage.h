// Explosions: damage, pushes and noise around a point.
#pragma once

#include "engine/types.h"

class CEntity;

// Only posts events; whoever is hit answers them in its own update. Entities are named by their
// index, NO_ENTITY for none. The last three values may be -1, which leaves them to the rules.
void RadiusDamage(const QVec3& origin, f32 radius, f32 damage, f32 force, i32 meansOfDeath, i32 inflictor, i32 attacker, i32 ignored,
                  f32 creaturePush, f32 playerDamage, f32 playerEnergyDrain);
// Around an entity, which is inflictor and attacker.
void RadiusDamageAtEntity(f32 radius, f32 damage, f32 force, i32 meansOfDeath, CEntity* entity, i32 ignored, f32 creaturePush,
                          f32 playerDamage, f32 playerEnergyDrain);
