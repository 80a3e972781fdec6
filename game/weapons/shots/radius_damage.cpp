#include "game/weapons/shots/radius_damage.h"

#include <algorithm>
#include <cmath>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/ai_manager.h"
#include "game/core/alarm_types.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/monster_records.h"
#include "game/creatures/player/player.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/world/physic_cvars.h"
#include "game/weapons/shots/hit_events.h"

// The feet of who stands are slightly below the floor.
static constexpr QVec3 ABOVE_GROUND = {0, 10, 0};

namespace {

struct Blast {
	QVec3 origin;
	f32 radius;
	f32 damage;
	f32 force;
	i32 meansOfDeath;
	i32 inflictor, attacker, ignored;
	f32 creaturePush, playerDamage, playerEnergyDrain; // below 0: not given

	// The share that is left at a distance: 1 at the origin, 0 from the radius on.
	f32 GetShare(f32 distance) const { return std::max(0.0f, 1 - distance / radius); }
	f32 GetShareAt(const QVec3& point) const { return GetShare(Distance(origin, point)); }
	QVec3 GetPush(const QVec3& point, f32 share) const { return Normalized(point - origin) * (share * force); }
};

} // namespace

static void PostDamage(const Blast& blast, CEntity& target, f32 damage, const QVec3& push, const QVec3& at) {
	target.Post(NewDamage(blast.inflictor, blast.attacker, damage, blast.meansOfDeath, push, blast.origin, at));
}

// --- Creatures

namespace {

// How much of a blast reaches a body, measured at three of its points.
struct Exposure {
	f32 share = 0; // share of the most exposed point; 0 for a body behind cover
	QVec3 contact; // where the push is applied
};

} // namespace

static Exposure GetExposure(const Blast& blast, CEntity& creature) {
	static constexpr f32 ALL_THE_WAY = 0.01f;
	const BBox& box = *creature.GetWorldBoxCached();
	const QVec3 centre = BBoxCenter(box);
	QVec3 points[] = {{centre.x, box.max.y, centre.z}, centre, creature.origin + ABOVE_GROUND};
	creature.GetOrigin(points[0], BP_HEAD);
	creature.GetOrigin(points[1], BP_TORSO);

	const f32 power = game_cfg_areadamage_pow.Float();
	Exposure exposure = {0, creature.origin};
	for (i32 i = 0; i < 3; i++) {
		const TraceResult trace = TraceLevel(blast.origin, points[i]);
		if (std::abs(trace.fraction - 1) >= ALL_THE_WAY) {
			continue;
		}
		if (i == 1) {
			exposure.contact = trace.end;
		}
		exposure.share = std::max(exposure.share, std::pow(blast.GetShareAt(points[i]), power > 0 ? power : 1.0f));
	}
	return exposure;
}

static void DrainEnergy(CEntity& player, f32 energy) {
	f32& left = static_cast<CPlayer&>(player).m_EmotionStatus.m_nPsychicEnergy;
	left = std::max(0.0f, left - energy);
}

static void HurtCreature(const Blast& blast, CEntity& creature) {
	const Exposure exposure = GetExposure(blast, creature);
	if (exposure.share <= 0) {
		creature.Post(NewEvent(ET_InflictShockWave));
		return;
	}
	const bool isPlayer = creature.m_dwType & ET_PLAYER;
	const f32 damage = isPlayer && blast.playerDamage >= 0 ? blast.playerDamage : blast.damage;
	PostDamage(blast, creature, exposure.share * damage, blast.GetPush(exposure.contact, exposure.share), exposure.contact);
	if (isPlayer && blast.playerEnergyDrain >= 0) {
		DrainEnergy(creature, blast.playerEnergyDrain * exposure.share);
	}
	const f32 push = blast.creaturePush >= 0 ? blast.creaturePush : blast.force * blast.GetShareAt(creature.origin);
	PostPhysicPush(creature, blast.inflictor, push, creature.origin, blast.origin, 0, PPK_BLAST);
}

// --- All that can be hurt

static void HurtEntity(const Blast& blast, CEntity& entity) {
	static constexpr f32 SOURCE = 10; // half the size of the source's box, from which distances are measured
	static constexpr f32 SHOCK_REACH = 1.5f;
	const QVec3 half = {SOURCE, SOURCE, SOURCE};
	const f32 distance = VectorLength(BBoxDistanceVector(*entity.GetWorldBoxCached(), {blast.origin - half, blast.origin + half}));
	if (distance > blast.radius) {
		if ((entity.m_dwType & (ET_ACTOR | ET_PLAYER)) && distance < SHOCK_REACH * blast.radius) {
			entity.Post(NewEvent(ET_InflictShockWave));
		}
		return;
	}
	if (entity.dwNumber == blast.ignored || entity.dwNumber == blast.inflictor) {
		return;
	}
	if (entity.m_dwType & (ET_TRIGGER | ET_BREAKABLE | ET_DESTRUCTIBLE)) {
		PostDamage(blast, entity, blast.damage * 0.5f, {}, entity.origin);
	} else if (entity.m_dwType & (ET_PROJECTILE | ET_SCRIPTEDACTOR)) {
		const f32 share = blast.GetShareAt(entity.origin);
		PostDamage(blast, entity, share * blast.damage, blast.GetPush(entity.origin, share), entity.origin);
	} else {
		HurtCreature(blast, entity);
	}
}

static void HurtEntities(const Blast& blast) {
	const f32 reach = 1.5f * blast.radius;
	const QVec3 half = {reach, reach, reach};
	TEntityList found;
	g_pEM->GetEntitiesInBoxExcept(blast.inflictor, {blast.origin - half, blast.origin + half}, ET_VULNERABLE, EF_HIDDEN, found);
	for (i32 i = found.count - 1; i >= 0; i--) {
		HurtEntity(blast, *found.entities[i]);
	}
}

// --- Physics objects

// Whether the push is strong enough for such a heavy body.
static bool IsRagdollMoved(const CEntity& ragdoll, f32 force) {
	static constexpr f32 NO_MASS = 1e-6f;
	const f32 push = force * game_physic_pushforce.Float() / 1000.0f;
	return ragdoll.m_fMass >= NO_MASS && push / ragdoll.m_fMass >= game_physic_min_push_acc.Float();
}

static void PushObjects(const Blast& blast) {
	static constexpr i32 MOST_OBJECTS = 16, MOST_RAGDOLLS = 4;
	static constexpr f32 LEAST_SHARE = 0.3f;
	TEntityList found;
	g_pEM->GetEntitiesInRadius(blast.inflictor, blast.origin, blast.radius, ET_ODEPHYSIC, EF_HIDDEN, found, MOST_OBJECTS);
	i32 ragdolls = 0;
	for (i32 i = found.count - 1; i >= 0; i--) {
		CEntity& object = *found.entities[i];
		const f32 share = blast.GetShareAt(object.origin);
		if (object.dwNumber == blast.ignored || share < LEAST_SHARE) {
			continue;
		}
		if (object.m_dwType == ET_RAGDOLL) {
			if (ragdolls == MOST_RAGDOLLS || !IsRagdollMoved(object, blast.force * share)) {
				continue;
			}
			ragdolls++;
		}
		PostPhysicPush(object, blast.inflictor, blast.force * share, object.origin, blast.origin, 0, PPK_BLAST);
		object.Post(NewDamage(NO_ENTITY, blast.attacker, share * blast.damage, blast.meansOfDeath));
	}
}

// --- The operations

static void TellActors(const Blast& blast) {
	if (g_pAIManager) {
		g_pAIManager->BroadcastEvent(MakeEvent(ET_AISound, blast.inflictor, eatBoom, blast.origin), ET_ACTOR);
	}
}

void RadiusDamage(const QVec3& origin, f32 radius, f32 damage, f32 force, i32 meansOfDeath, i32 inflictor, i32 attacker, i32 ignored,
                  f32 creaturePush, f32 playerDamage, f32 playerEnergyDrain) {
	const Blast blast = {origin,       std::max(radius, 1.0f), damage,           force, meansOfDeath, inflictor, attacker, ignored,
	                     creaturePush, playerDamage,           playerEnergyDrain};
	HurtEntities(blast);
	PushObjects(blast);
	TellActors(blast);
}

void RadiusDamageAtEntity(f32 radius, f32 damage, f32 force, i32 meansOfDeath, CEntity* entity, i32 ignored, f32 creaturePush,
                          f32 playerDamage, f32 playerEnergyDrain) {
	RadiusDamage(entity->origin + ABOVE_GROUND, radius, damage, force, meansOfDeath, entity->dwNumber, entity->dwNumber, ignored,
	             creaturePush, playerDamage, playerEnergyDrain);
}
