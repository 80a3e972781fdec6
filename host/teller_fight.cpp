// Who shoots at whom, who is hurt, and what soldiers do meanwhile.
#include "host/teller.h"

#include "engine/client_effects.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "host/format.h"
#include "host/show.h"
#include "host/world/world.h"

std::string Teller::GetName(i32 entity) {
	for (i32 i = 0; i < host.ClientCount(); i++) {
		if (host.GetClient(i).entity == entity) {
			return host.GetClient(i).name;
		}
	}
	return EntityName(host, entity);
}

f32 Teller::GetHealth(i32 entity) {
	IEntityEditor* editor = host.exports.pEntityEditor;
	CEntity* creature = editor ? editor->GetEntityByIndex(entity) : nullptr;
	return creature ? editor->GetEntityHealth(creature) : 0;
}

// --- Shots

// A hit names who was hit, and the tracer behind it who has shot.
void Teller::TellShots() {
	const std::vector<SentEffect>& effects = host.recorder.effects;
	effectsTold = std::min(effectsTold, effects.size());
	i32 victim = NO_ENTITY;
	for (; effectsTold < effects.size(); effectsTold++) {
		const ClientFXRecord& effect = effects[effectsTold].record;
		if (effect.type == EFX_BULLET_HIT) {
			victim = effect.originator;
		} else if (effect.type == EFX_BULLET_TRACER && effect.originator != NO_ENTITY) {
			AddShot(effect, victim);
			victim = NO_ENTITY;
		} else if (effect.type == EFX_HUD_MESSAGES_CONTROL) {
			TellText(effect);
		}
	}
	static constexpr f32 PAUSE = 1, LONGEST = 4;
	for (auto& [shooter, burst] : bursts) {
		if (burst.shots > 0 && (host.clock.f - burst.last > PAUSE || host.clock.f - burst.first > LONGEST)) {
			EndBurst(shooter, burst);
		}
	}
}

void Teller::AddShot(const ClientFXRecord& shot, i32 victim) {
	Burst& burst = bursts[shot.originator];
	const bool isHit = creatures.contains(victim);
	if (isHit && burst.hits > 0 && victim != burst.target) {
		EndBurst(shot.originator, burst);
	}
	if (isHit) {
		burst.target = victim;
	} else if (burst.target == NO_ENTITY) {
		burst.target = FindAimedAt(shot.originator, shot.auxpos, shot.origin);
	}
	if (burst.shots <= 0) {
		burst.first = host.clock.f;
	}
	burst.shots++;
	burst.hits += isHit;
	burst.last = host.clock.f;
}

void Teller::EndBurst(i32 shooter, Burst& burst) {
	const std::string who = GetName(shooter), times = burst.shots == 1 ? "once" : Format("%d times", burst.shots);
	if (burst.target == NO_ENTITY) {
		Line(who + " shoots " + times);
	} else {
		const std::string hits = burst.hits == 0 ? "misses" : burst.hits == burst.shots ? "hits" : Format("hits with %d", burst.hits);
		Line(who + " shoots at " + GetName(burst.target) + " " + times + " and " + hits);
	}
	burst = {};
}

// The creature that the shot has missed by the smallest distance.
i32 Teller::FindAimedAt(i32 shooter, const QVec3& start, const QVec3& end) {
	static constexpr f32 CLOSE = 0.98f;
	i32 best = NO_ENTITY;
	f32 bestCosine = CLOSE;
	for (const auto& [index, creature] : creatures) {
		const CEntityState* state = host.exports.pEntityManager->GetEntityState(index);
		if (index != shooter && state && creature.health > 0) {
			const f32 cosine = Dot(Normalized(end - start), Normalized(state->origin + BBoxCenter(state->localBox) - start));
			if (cosine > bestCosine) {
				best = index;
				bestCosine = cosine;
			}
		}
	}
	return best;
}

// --- Who is in it

void Teller::TellCreatures() {
	IEntityManager* entities = host.exports.pEntityManager;
	for (i32 index = entities->GetFirstEntity(); index >= 0; index = entities->GetNextEntity(index)) {
		if (entities->GetEntityState(index)->room < 0 || creatures.contains(index)) {
			continue;
		}
		if (const std::string type = EntityTypeName(host, index); type == "monster" || type == "player") {
			creatures[index] = {GetName(index), "", GetHealth(index)};
		}
	}
	static constexpr f32 NOTABLE = 20;
	for (auto& [index, creature] : creatures) {
		const std::string type = EntityTypeName(host, index);
		const f32 health = type == "monster" || type == "player" ? GetHealth(index) : 0;
		const bool falls = creature.health > 0 && health <= 0;
		if (falls || (health > 0 && creature.health - health >= NOTABLE)) {
			for (auto& [shooter, burst] : bursts) {
				const bool hasDoneIt = burst.target == index && burst.hits > 0, isLast = falls && shooter == index && burst.shots > 0;
				if (hasDoneIt || isLast) {
					EndBurst(shooter, burst); // what comes before it is told before it
				}
			}
			Line(creature.name + (falls ? " falls" : Format(" is hurt: %.0f left", f64(health))));
			creature.health = health;
		} else if (type == "player" && health - creature.health >= NOTABLE) { // the dying have a last moment with full health
			Line(creature.name + Format(" is better: %.0f left", f64(health)));
			creature.health = health;
		}
		if (health > 0) {
			TellDeed(creature, *entities->GetEntityState(index));
		}
	}
}

// What the animations of the sample game's soldiers mean, by how their names begin.
void Teller::TellDeed(Creature& creature, const CEntityState& state) {
	static constexpr std::pair<const char*, const char*> DEEDS[] = {{"stay_wall", "takes cover at a wall"},
	                                                                {"attack_wall", "shoots round the corner"},
	                                                                {"stay_for_duck_safer", "takes cover"},
	                                                                {"attack_trick", "shoots over his cover"},
	                                                                {"attack_butt", "strikes with his gun"},
	                                                                {"attack_throw", "throws a grenade"},
	                                                                {"reload", "loads his gun"},
	                                                                {"mp_reload", "loads his gun"},
	                                                                {"mp_stay_dck", "ducks"},
	                                                                {"falling_grenade", "is thrown down"},
	                                                                {"downup", "gets up again"}};
	IModel* model = host.world->GetModel(state.nModel);
	const char* animation = model ? model->GetAnimationName(i32(state.channels[0].animation)) : nullptr;
	for (const auto& [name, meaning] : DEEDS) {
		if (animation && std::string(animation).starts_with(name)) {
			if (creature.deed != meaning) {
				Line(creature.name + " " + meaning);
			}
			creature.deed = meaning;
			return;
		}
	}
}
