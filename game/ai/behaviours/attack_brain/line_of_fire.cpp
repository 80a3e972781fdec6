// Is the way to the target free, and is no friend near it?
#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "engine/trace_records.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/weapons/shots/weapon_traces.h"

static BBox CubeOf(f32 halfSize) {
	return {{-halfSize, -halfSize, -halfSize}, {halfSize, halfSize, halfSize}};
}

// Moves a box through the level and past entities of those types. Anything that lets shots through is ignored.
static TraceResult Sweep(const CMonster& owner, const QVec3& from, const QVec3& to, const BBox& box, u32 types = 0xFFFFFFFF) {
	TraceResult result{};
	TraceRequest request{&result, &from, &to, &box, LETS_SHOTS_PASS};
	request.filter.ignored = &owner;
	request.filter.typeMask = types;
	SweepTraceOverlap(request);
	return result;
}

bool CAttackBrain::TraceZone(i32 type, const AimPoints& points, i32 row, f32* factor) {
	*factor = 1;
	const f32 halfSize = g_aAttackTypeParams[type].m_fTraceHalfSize;
	if (VISIBILITY_POINTS[row].nId == BP_SCARE || m_aAttackTypes[type].m_nWeaponId == EWI_BIGGUN_GRENADE || halfSize < 0) {
		return true;
	}
	const QVec3 start = m_pOwner->GetAttackOrigin();
	const BBox box = CubeOf(halfSize);
	const auto isFree = [&](const QVec3& from, const QVec3& to, f32 leastFraction) {
		TraceResult hit = Sweep(*m_pOwner, from, to, box);
		if (type == EAT_GRENADE && !(m_pTarget && hit.entity == m_pTarget->dwNumber)) {
			hit.entity = NO_ENTITY;
		}
		return AcceptHit(hit, leastFraction);
	};
	switch (type) {
	case EAT_GRENADE: return isFree(start, points.mid, 0.999f) && isFree(points.mid, points.end, 0.999f);
	case EAT_FLAMETHROWER: return isFree(start, points.aim, 0.6f);
	case EAT_ROCKET: return isFree(start, points.aim, 0.89f);
	case EAT_CANNON: return isFree(start, points.aim, 0.99f);
	default: break;
	}
	TraceResult hit{};
	WeaponTraceLine(hit, m_pOwner, start, points.aim, box);
	const bool isTarget = m_pTarget && hit.entity == m_pTarget->dwNumber; // a near one is met long before his middle
	if (!hit.startSolid && hit.fraction < 0.999f && !isTarget) {
		hit.entity = NO_ENTITY;
	}
	*factor = hit.fraction;
	return AcceptHit(hit, 0.7f);
}

bool CAttackBrain::AcceptHit(const TraceResult& hit, f32 leastFraction) {
	static constexpr f32 SPLINTERS = 2000; // how far splinters of a breaking object fly
	if (!hit.startSolid && hit.fraction > leastFraction) {
		return true;
	}
	CEntity* entity = g_pEM->GetEntityAt(hit.entity);
	if (!entity) {
		return false;
	}
	if (entity == m_pTarget) {
		return true;
	}
	if (entity->m_dwType == ET_DESTRUCTIBLE) {
		if (Distance(entity->origin, m_pOwner->origin) > SPLINTERS + entity->m_fWorldRadius) {
			return true;
		}
		m_dwFlags |= ABF_BLOCKED;
		return false;
	}
	if (CMonster* monster = entity->m_dwType & ET_MONSTER ? entity->GetMonster() : nullptr) {
		if (!IsEnemyParty(i32(m_pOwner->m_nParty), i32(monster->m_nParty))) {
			m_dwFlags |= ABF_FRIEND_IN_LINE;
			return false;
		}
		if (!monster->IsDying()) {
			return true;
		}
	}
	return entity->m_dwState & ESB_SHOOTABLE;
}

// --- Friends

bool CAttackBrain::IsFriendSafe(i32 type, const QVec3& aim, const QVec3& target) {
	static constexpr u32 WAY_TYPES = ET_DOOR | ET_CUSTOM | ET_DOOREX;
	static constexpr f32 FAR_AHEAD = 100000, LARGE_BOX = 100;
	if ((m_pOwner->m_dwMonsterFlags & MNF_IGNORES_FRIENDS) || m_aAttackTypes[type].m_nWeaponId == EWI_BIGGUN_GRENADE) {
		return true;
	}
	if (IsMeleeAttack(type)) {
		return CanStrike(type);
	}
	const CAttackTypeParams& params = g_aAttackTypeParams[type];
	if (params.m_fFriendRadius < 0) {
		return true;
	}
	const QVec3 start = m_pOwner->GetAttackOrigin();
	const QVec3 direction = Normalized(aim - start);
	f32 limit = -1; // friends behind the first wall are safe
	if (params.m_fTraceHalfSize >= 0) {
		const f32 size = params.m_fTraceHalfSize > LARGE_BOX ? params.m_fTraceHalfSize / 2 : params.m_fTraceHalfSize;
		const TraceResult hit = Sweep(*m_pOwner, start, start + Normalized(target - start) * FAR_AHEAD, CubeOf(size), WAY_TYPES);
		if (hit.startSolid) {
			return false;
		}
		limit = FAR_AHEAD * hit.fraction;
	}
	if (!m_pOwner->IsLineOfFireClear(direction, target, params.m_fFriendRadius, params.m_fFriendAngle, limit, params.m_fFriendWindow,
	                                 params.m_fFriendConeCos)) {
		m_dwFlags |= ABF_FRIEND_BLOCKS;
		return false;
	}
	return true;
}

// Whether a blow would hit a creature that is no friend. It is as thick as a fist, and stops at the edge of a doorway.
bool CAttackBrain::CanStrike(i32 type) {
	static constexpr f32 BEYOND_REACH = 1000, FIST = 100;
	CMonster* target = m_pTarget ? m_pTarget->GetMonster() : nullptr;
	if (target && target->IsBodyLow()) {
		return true;
	}
	QVec3 start, direction;
	m_pOwner->GetMeleeOrigin(start);
	m_pOwner->GetMeleeDirection(direction);
	TraceResult hit{};
	WeaponTraceLine(hit, m_pOwner, start, start + direction * (BEYOND_REACH + m_aAttackTypes[type].m_fNearDistance), CubeOf(FIST));
	CEntity* entity = hit.startSolid || hit.fraction < 1 ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	CMonster* struck = entity && (entity->m_dwType & ET_MONSTER) ? entity->GetMonster() : nullptr;
	if (struck && IsFriendParty(i32(m_pOwner->m_nParty), i32(struck->m_nParty))) {
		m_dwFlags |= ABF_FRIEND_IN_LINE;
		return false;
	}
	return struck != nullptr;
}
