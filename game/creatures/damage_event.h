// The event by which everything is hurt.
#pragma once

#include "game/core/events/event.h"

// Damage below 0 kills. The inflictor, which is what hits, and the attacker are indices or NO_ENTITY; the means of death
// comes with its flags. Damage without a push, start and end comes from nowhere. Null when no event is free.
EventPtr NewDamage(i32 inflictor, i32 attacker, f32 damage, i32 meansOfDeath, const QVec3& push = {}, const QVec3& start = {},
                   const QVec3& end = {});
