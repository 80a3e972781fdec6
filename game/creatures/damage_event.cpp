#include "game/creatures/damage_event.h"

EventPtr NewDamageEvent(i32 attacker, f32 damage, i32 meansOfDeath) {
	EventPtr event = NewEvent(ET_InflictDamage);
	if (event) {
		event->args.AddInt(NO_ENTITY);
		event->args.AddInt(attacker);
		event->args.AddFloat(damage);
		event->args.AddInt(meansOfDeath);
		for (i32 i = 0; i < 3; i++) {
			event->args.AddVector({});
		}
	}
	return event;
}
