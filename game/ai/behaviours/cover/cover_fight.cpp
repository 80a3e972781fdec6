#include "game/ai/behaviours/cover/cover_fight.h"

#include <cmath>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/core/events/event.h"

bool IsAboveCover(const CActor& actor, const TNavNode& node) {
	static constexpr f32 MOST = 250;
	return actor.origin.y - (node.pos.y - nd_nodeupperdist.Float()) > MOST;
}

i32 FindReadyGun(const CAttackBrain& brain) {
	for (const i32 type : {EAT_SUBMACHINE, EAT_RIFLE, EAT_PISTOL}) {
		if (brain.IsTypeReady(type)) {
			return type;
		}
	}
	return EAT_UNDEFINED;
}

u32 GetReadyGunMask(const CAttackBrain& brain) {
	const i32 type = FindReadyGun(brain);
	return type == EAT_UNDEFINED ? 0 : 1u << type;
}

// When an enemy aims far away from him, the full distance counts as a miss.
f32 GetAimMissDistance(CActor& actor) {
	static constexpr f32 VERY_FAR = 10'000'000, NARROW = 0.5f;
	CEntity* enemy = actor.AIR_GetEnemyPtr();
	if (!enemy) {
		return VERY_FAR;
	}
	QVec3 aim, start;
	enemy->GetAimDirection(aim);
	enemy->GetAttackStartPosition(start);
	const BBox& body = *actor.GetWorldBox();
	const QVec3 way = (body.min + body.max) * 0.5f - start;
	const f32 distance = VectorLength(way), cosine = CosineBetween(way, aim);
	return cosine > NARROW ? distance * std::sqrt(1 / (cosine * cosine) - 1) : distance;
}

void ReportEnemy(CActor& actor, i32 visibility) {
	const CEntity* enemy = actor.AIR_GetEnemyPtr();
	EventPtr event = enemy ? NewEvent(ET_EnemyDetected) : nullptr;
	if (event) {
		event->args.AddInt(actor.dwNumber);
		event->args.AddInt(enemy->dwNumber);
		event->args.AddInt(visibility);
		actor.Send(std::move(event));
	}
}

void ReportForgottenEnemy(CActor& actor) {
	static constexpr f32 NEAR = 20000;
	static constexpr i32 HARDLY_SEEN = 2;
	const CEntity* enemy = actor.AIR_LastEnemyActual() ? nullptr : actor.AIR_GetEnemyPtr();
	if (enemy && enemy->room == actor.room && Distance(enemy->origin, actor.origin) < NEAR) {
		ReportEnemy(actor, HARDLY_SEEN);
	}
}
