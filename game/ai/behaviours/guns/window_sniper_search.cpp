// Finds a place from which the sniper has a free line of fire.
//
// He tries up to nine places along each window: first towards the side of his target, then towards the other side, and
// finally as far forward as possible. Each place needs a trace, so he takes the first good one.
#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "engine/trace_records.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/guns/window_sniper.h"
#include "game/core/parties.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/destructible.h"
#include "game/weapons/shots/weapon_traces.h"

static constexpr u32 PASSED = ET_BREAKABLE;
static constexpr f32 CLEAR = 0.99f, MOSTLY_CLEAR = 0.7f;

static BBox MakeCube(f32 half) {
	return {{-half, -half, -half}, {half, half, half}};
}

// --- What a trace has met

// Enemies don't count as obstacles, nor do objects that break at the first shot. Explosives must be far enough away from
// him.
bool CTAIBWindowSniper::IsShotClear(const TraceResult& hit, bool strict) const {
	static constexpr f32 SPLINTERS = 2000;
	if (hit.startSolid || hit.fraction > (strict ? CLEAR : MOSTLY_CLEAR)) {
		return !hit.startSolid;
	}
	CEntity* entity = g_pEM->GetEntityAt(hit.entity);
	if (!entity) {
		return false;
	}
	if (strict && entity->m_dwType == ET_DESTRUCTIBLE &&
	    Distance(m_pActor->origin, entity->origin) > SPLINTERS + static_cast<CDestructible*>(entity)->m_fExplosionRadius) {
		return true;
	}
	const CMonster* creature = entity->m_dwType & ET_MONSTER ? entity->GetMonster() : nullptr;
	const bool isLivingEnemy =
		creature && !(entity->m_dwState & ESB_DYING) && IsEnemyParty(i32(creature->m_nParty), i32(m_pActor->m_nParty));
	return isLivingEnemy || (entity->m_dwState & ESB_SHOOTABLE);
}

static QVec3 GetAimPoint(CEntity& enemy) {
	QVec3 point;
	enemy.GetOrigin(point, BP_HEAD);
	return point;
}

bool CTAIBWindowSniper::CanHitEnemyFrom(const QVec3& place) {
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy) {
		return false;
	}
	const QVec3 &offset = GetBase().eyeOffset, eye = {place.x + offset.x, m_pActor->origin.y + offset.y, place.z + offset.z};
	TraceResult hit{};
	WeaponTraceLineA(hit, m_pActor, PASSED, eye, GetAimPoint(*enemy), MakeCube(25), WTF_RANDOM_FIRE);
	return IsShotClear(hit, true);
}

// --- Whether the wall beside the window hides him on his way

TraceResult CTAIBWindowSniper::TraceView(const QVec3& from, const QVec3& to, const BBox& box) const {
	TraceResult way{};
	g_pEM->TraceEx(&way, m_pActor, from, to, box, LETS_PHYSICS_PASS, 1, false);
	return way;
}

static QVec3 GetLevelWay(const QVec3& from, const QVec3& to) {
	return Normalized(Horizontal(to - from));
}

bool CTAIBWindowSniper::IsViewBlocked(const QVec3& place) {
	static constexpr f32 STEP = 300, FAR = 1500, MOST = 0.9f;
	static constexpr BBox SLIT = {{-10, -200, -10}, {10, 10, 10}};
	QVec3 forward;
	m_pActor->GetForward(forward);
	const QVec3 eye = m_pActor->origin + GetBase().eyeOffset + GetLevelWay(m_pActor->origin, place) * STEP;
	const TraceResult way = TraceView(eye, eye + forward * FAR, SLIT);
	return way.startSolid || way.fraction < MOST;
}

bool CTAIBWindowSniper::IsBaseLineBlocked(const QVec3& place) {
	static constexpr f32 STEP = 200, FAR = 1000, WHOLE = 0.999f;
	const TSniperBase& base = GetBase();
	QVec3 eye = m_pActor->origin + base.eyeOffset;
	const QVec3 end = place + base.eyeOffset, step = GetLevelWay(eye, end) * STEP;
	const i32 steps = i32(LevelDistance(eye, end) / STEP);
	for (i32 i = 1; i < steps; i++) {
		eye += step;
		const TraceResult way = TraceView(eye, eye + base.direction * FAR, MakeCube(100));
		if (way.startSolid || way.fraction < WHOLE) {
			return true;
		}
	}
	return false;
}

// --- The search

struct CTAIBWindowSniper::Order {
	u32 bases[3];
	u32 count = 0;
};

// Only bases that face the target count. His present base may come first in any case.
CTAIBWindowSniper::Order CTAIBWindowSniper::OrderBases(const QVec3& target, bool currentFirst) const {
	static constexpr f32 FIRST = 1e16f;
	Order order;
	f32 scores[3];
	for (u32 number = 0; number < m_nBaseCount; number++) {
		const TSniperBase& base = m_Bases[number];
		const f32 score = currentFirst && number == m_nCurBase ? FIRST : Dot(Normalized(target - base.point), base.direction);
		if (score < 0) {
			continue;
		}
		u32 place = order.count++;
		for (; place > 0 && scores[place - 1] < score; place--) {
			order.bases[place] = order.bases[place - 1];
			scores[place] = scores[place - 1];
		}
		order.bases[place] = number;
		scores[place] = score;
	}
	return order;
}

// Takes the base where he has found a place.
template <class IsPositive>
bool CTAIBWindowSniper::SearchBases(QVec3& out, const QVec3& target, SearchFor wanted, bool currentFirst, bool fromActor,
                                    IsPositive isPositive) {
	static constexpr f32 STEP = 200;
	const Order order = OrderBases(target, currentFirst);
	for (i32 round = 0; round < 4; round++) {
		const bool isFar = round >= 2, isFirstSide = round % 2 == 0;
		for (u32 i = 0; i < order.count; i++) {
			const u32 number = order.bases[i];
			const TSniperBase& base = m_Bases[number];
			const bool beginsHere = fromActor && number == m_nCurBase;
			if (beginsHere && isFar) {
				continue; // he has looked there already
			}
			const QVec3& start = beginsHere ? m_pActor->origin : isFar ? base.farPoint : base.point;
			if (SearchAlongBase(out, start, target, isPositive(base) == isFirstSide ? STEP : -STEP, wanted, base)) {
				m_nCurBase = number;
				return true;
			}
		}
	}
	return false;
}

bool CTAIBWindowSniper::SearchAlongBase(QVec3& out, const QVec3& start, const QVec3& target, f32 step, SearchFor wanted,
                                        const TSniperBase& base) {
	static constexpr i32 MOST_PLACES = 9;
	const f32 height = m_pActor->origin.y, width = step > 0 ? base.widthPositive : base.widthNegative;
	const QVec3 eye = wanted == SearchFor::SHOT ? base.eyeOffset : m_pActor->GetEyePosition() - m_pActor->origin;
	QVec3 place = {start.x, height, start.z};
	for (i32 tried = 0; tried < MOST_PLACES; tried++) {
		TraceResult hit{};
		if (wanted == SearchFor::SHOT) {
			WeaponTraceLineA(hit, m_pActor, PASSED, place + eye, target, MakeCube(35), WTF_PIERCING | WTF_RANDOM_FIRE);
		} else {
			g_pEM->TraceEx(&hit, m_pActor, place + eye, target, MakeCube(35), LETS_SIGHT_PASS, 1, false);
		}
		if (IsShotClear(hit, wanted == SearchFor::SHOT)) {
			out = place;
			return true;
		}
		place += base.GetSide() * step;
		if (LevelDistance(base.point, place) > width) {
			return false;
		}
	}
	return false;
}

// Above 0 when the point is on the positive side of somebody at that place who faces that way.
static f32 GetSideOf(const QVec3& from, const QVec3& point, const QVec3& facing) {
	const QVec3 way = GetLevelWay(from, point), ahead = GetLevelWay({}, facing);
	return ahead.x * way.z - ahead.z * way.x;
}

bool CTAIBWindowSniper::FindAttackPosition(QVec3& out, bool fromBases) {
	CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!enemy) {
		return false;
	}
	QVec3 muzzle, forward;
	m_pActor->GetAttackStartPosition(muzzle);
	m_pActor->GetForward(forward);
	const auto isPositive = [&](const TSniperBase& base) {
		return GetSideOf(enemy->origin, fromBases ? base.point : muzzle, fromBases ? base.direction : forward) <= 0;
	};
	return SearchBases(out, GetAimPoint(*enemy), SearchFor::SHOT, !fromBases, !fromBases, isPositive);
}

bool CTAIBWindowSniper::FindBaseForPoint(QVec3& out, QVec3 point) {
	point += GetBase().eyeOffset;
	const auto isPositive = [&](const TSniperBase& base) { return GetSideOf(point, base.point, base.direction) < 0; };
	return SearchBases(out, point, SearchFor::VIEW, true, false, isPositive);
}
