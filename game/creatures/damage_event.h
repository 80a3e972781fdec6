// Damage that comes from nowhere: it pushes nobody and hits no part of the body.
#pragma once

#include "game/core/events/event.h"

// Below 0 it kills. The attacker is an index or NO_ENTITY, the means of death one with its flags. Null when no event is
// free.
EventPtr NewDamageEvent(i32 attacker, f32 damage, i32 meansOfDeath);
