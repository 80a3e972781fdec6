#include "game/creatures/damage_event.h"

EventPtr NewDamage(i32 inflictor, i32 attacker, f32 damage, i32 meansOfDeath, const QVec3& push, const QVec3& start, const QVec3& end) {
	return MakeEvent(ET_InflictDamage, inflictor, attacker, damage, meansOfDeath, push, start, end);
}
