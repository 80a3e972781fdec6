#include "game/weapons/shots/radius_damage.h"

void RadiusDamage(const QVec3& origin, f32 radius, f32 damage, f32 force, i32 meansOfDeath, i32 inflictor,
                  i32 attacker, i32 ignored, f32 creaturePush, f32 playerDamage, f32 playerEnergyDrain) {}

void RadiusDamageAtEntity(f32 radius, f32 damage, f32 force, i32 meansOfDeath, CEntity* entity, i32 ignored,
                          f32 creaturePush, f32 playerDamage, f32 playerEnergyDrain) {}
