#include "game/weapons/shots/hit_events.h"

#include <algorithm>
#include <cmath>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/ai_manager.h"
#include "game/core/alarm_types.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/world/physic_cvars.h"
#include "game/weapons/shots/shot.h"

void PostPhysicPush(CEntity& target, i32 attacker, f32 force, const QVec3& at, const QVec3& from, i32 body, i32 kind) {
	target.Post(MakeEvent(ET_PushPhysics, attacker, force * game_physic_pushforce.Float() / 1000.0f, at, from, body, kind));
}

void PostCameraKick(CEntity& target, const QVec3& way, f32 distance, const TCameraKickInfo& kick) {
	target.Post(MakeEvent(ET_KickCamera, way, distance, kick.m_fDistanceIncSpeed, kick.m_fDistanceIncAccel, kick.m_fDistanceDecSpeed,
	                      kick.m_fDistanceDecAccel, kick.m_fMaxKickDistance, kick.m_fAngleIncSpeed, kick.m_fAngleIncAccel,
	                      kick.m_fAngleDecSpeed, kick.m_fAngleDecAccel, kick.m_fMaxKickAngle));
}

bool RollCameraKick(const TCameraKickInfo& kick) {
	return RandomPart() < kick.m_fKickFreq;
}

CMonster* GetCreature(CEntity* entity) {
	return entity && (entity->m_dwType & ET_MONSTER) ? entity->GetMonster() : nullptr;
}

bool IsDoubleDamageShooter(CEntity* shooter) {
	const CMonster* monster = GetCreature(shooter);
	return monster && (monster->m_dwMonsterFlags & MNF_DAMAGE_BOOST);
}

f32 GetShooterDamageFactor(CEntity* shooter) {
	CMonster* monster = GetCreature(shooter);
	return monster ? monster->GetDamageMult() : 1.0f;
}

// --- Noise

namespace {

// The impacts of the last moment.
struct RecentImpacts {
	static constexpr i32 MOST = 4;
	static constexpr f32 MOMENT = 0.01f; // seconds
	static constexpr f32 NEAR = 2000;

	// False when another impact is close by.
	bool Add(const QVec3& point, f64 now) {
		if (std::fabs(now - time) > MOMENT) { // a loaded game may be earlier
			count = 0;
		}
		time = now;
		if (std::any_of(points, points + count, [&](const QVec3& other) { return Distance(other, point) < NEAR; })) {
			return false;
		}
		if (count < MOST) {
			count++;
		}
		points[count - 1] = point;
		return true;
	}

	QVec3 points[MOST];
	i32 count = 0;
	f64 time = 0;
};

} // namespace

static RecentImpacts s_Impacts;

// Posts only to actors who may react, because a volley would otherwise use up all events.
static void PostToActorsNear(const CEvent& event, const QVec3& point, f32 radius) {
	const QVec3 reach = {radius, radius, radius};
	const BBox box = {point - reach, point + reach};
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_ACTOR)]; entity; entity = entity->m_pTypeNext) {
		CMonster* actor = entity->GetMonster();
		if (!(entity->dwFlags & EF_HIDDEN) && BBoxOverlaps(*entity->GetWorldBoxCached(), box) && !(actor && actor->IgnoresEvent(event))) {
			entity->Post(event.Clone());
		}
	}
}

void ForgetShotImpacts() {
	s_Impacts = {};
}

bool ReportShotImpact(CEntity* shooter, const QVec3& point, f32 radius) {
	if (!GetCreature(shooter) || !s_Impacts.Add(point, GetGameMoment())) {
		return false;
	}
	EventPtr event = MakeEvent(ET_AISound, shooter->dwNumber, eatShots, point);
	if (!event) {
		return false;
	}
	if (radius > 0) {
		PostToActorsNear(*event, point, radius);
	} else if (g_pAIManager) {
		g_pAIManager->BroadcastEvent(std::move(event), ET_ACTOR);
	}
	return true;
}
