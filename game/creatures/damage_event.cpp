#include "game/creatures/damage_event.h"

EventPtr NewDamage(i32 inflictor, i32 attacker, f32 damage, i32 meansOfDeath, const QVec3& push, const QVec3& start, const QVec3& end) {
	EventPtr event = NewEvent(ET_InflictDamage);
	if (event) {
		event->args.AddInt(inflictor);
		event->args.AddInt(attacker);
		event->args.AddFloat(damage);
		event->args.AddInt(meansOfDeath);
		event->args.AddVector(push);
		event->args.AddVector(start);
		event->args.AddVector(end);
	}
	return event;
}
