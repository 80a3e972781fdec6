// Makes the event that hurts an entity.
#pragma once

#include "game/core/events/event.h"

// The inflictor is the entity that hits, and the attacker is responsible; both are indices or NO_ENTITY. Damage below 0
// kills. The means of death includes its flags. Leave out push, start and end for damage that comes from nowhere. Null when
// no event is free.
EventPtr NewDamage(i32 inflictor, i32 attacker, f32 damage, i32 meansOfDeath, const QVec3& push = {}, const QVec3& start = {},
                   const QVec3& end = {});
