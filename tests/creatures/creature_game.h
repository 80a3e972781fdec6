// Creatures that are hit, in a level with scripts.
#pragma once

#include <initializer_list>

#include "game/ai/actor/actor.h"
#include "game/core/ai_timer.h"
#include "game/core/means_of_death.h"
#include "game/creatures/player/player.h"
#include "tests/scripting/lua/script_game.h"

// An actor that faces whatever comes from +x.
struct CreatureGame : FunctionGame {
	CreatureGame() {
		Write("scripts/ammo_settings.cfg", "MaxAmmoQ_9mm_ammo 100  MaxAmmoQ_molotov 3");
		StartLevel();
		actor = AddCreature<CActor>(ET_ACTOR);
		actor->SetFlags(false, EF_NOT_COUNTED);
		actor->m_dwActorState |= AISS_REVIVED; // like an actor that entered the running game
	}

	template <class Creature>
	Creature* AddCreature(u32 type) {
		Creature* creature = static_cast<Creature*>(Add(type));
		creature->SetLocalBox({{-200, 0, -200}, {200, 1800, 200}});
		creature->m_fHealth = creature->m_fMaxHealth = 100;
		creature->m_nAIIndex = 0; // a sleeping creature can't be hurt
		return creature;
	}

	// Handles the event at once; false when the creature doesn't know it.
	static bool Send(CEntity* target, i32 id, std::initializer_list<CEventVar> arguments = {}) {
		EventPtr event = NewEvent(id);
		for (const CEventVar& argument : arguments) {
			event->args.Add(argument);
		}
		return target->Send(std::move(event));
	}
	static CEventVar Number(f32 value) {
		CEventVar number;
		number.SetFloat(value);
		return number;
	}
	static CEventVar Whole(i32 value) {
		CEventVar whole;
		whole.SetInt(value);
		return whole;
	}
	static CEventVar Vector(const QVec3& value) {
		CEventVar vector;
		vector.SetVector(value);
		return vector;
	}

	// A shot from ahead at half height, as a bullet reports it.
	static void Hit(CEntity* target, f32 damage, i32 mod, i32 attacker = NO_ENTITY, const QVec3& push = {}) {
		const QVec3 point = target->origin + QVec3{200, 900, 0};
		Send(target, ET_InflictDamage,
		     {Whole(NO_ENTITY), Whole(attacker), Number(damage), Whole(mod), Vector(push), Vector(point + QVec3{5000, 0, 0}),
		      Vector(point)});
	}

	CActor* actor;
};
