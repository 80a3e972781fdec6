// Grenades and similar objects that an actor has noticed, and which of them is the greatest threat.
//
// The danger is measured in per cent. It depends on the distance of an object on the ground, and on the path of a flying
// one.
#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile.h"

// --- The records

TDangerPool::TDangerPool() {
	for (i32 i = 0; i < DANGER_RECORD_COUNT; i++) {
		records[i].nFreeLink = i + 1;
		records[i].nPrevious = i - 1;
	}
}

i32 TDangerPool::Alloc() {
	const i32 index = nFreeHead;
	if (index == DANGER_RECORD_COUNT) {
		return -1;
	}
	TDangerRecord& record = records[index];
	nFreeHead = record.nFreeLink;
	record.nFreeLink = -1;
	(record.nNext == -1 ? nTail : records[record.nNext].nPrevious) = index;
	(record.nPrevious == -1 ? nHead : records[record.nPrevious].nNext) = index;
	nCount++;
	return index;
}

void TDangerPool::Free(i32 index) {
	TDangerRecord& record = records[index];
	record.nFreeLink = nFreeHead;
	nFreeHead = index;
	(record.nNext == -1 ? nTail : records[record.nNext].nPrevious) = record.nPrevious;
	(record.nPrevious == -1 ? nHead : records[record.nPrevious].nNext) = record.nNext;
	nCount--;
}

void TDangerPool::SortFree() {
	bool isFree[DANGER_RECORD_COUNT];
	for (i32 i = 0; i < DANGER_RECORD_COUNT; i++) {
		isFree[i] = records[i].nFreeLink != -1;
	}
	while (Alloc() != -1) {
	}
	for (i32 i = DANGER_RECORD_COUNT - 1; i >= 0; i--) {
		if (isFree[i]) {
			Free(i);
		}
	}
}

// The thing itself; null once it is gone, or the actor has forgotten it.
static CEntity* GetDanger(const TDangerRecord& record) {
	CEntity* entity = record.fExpiryTime < g_fAITime ? nullptr : TEntityRef{record.nEntity, record.nUid}.Get();
	const bool isOver = !entity || (entity->m_dwState & (ESB_DELETED | ESB_DYING)) || !entity->GetProjectileInfo();
	return isOver ? nullptr : entity;
}

// --- Noticing

static bool IsNoticeable(i32 kind) {
	return kind >= EPK_GRENADE1 && kind <= EPK_GRENADE3; // thrown objects, and objects that lie on the ground and will explode
}

void CActor::NoticeProjectile(CAIProjectileInfo* projectile) {
	static constexpr f32 NOTICE_DISTANCE = 3000, MEMORY = 10, SPREAD = 10;
	CEntity* entity = projectile->GetEntity();
	if ((m_dwActorState & AISS_SCRIPTDRIVEN) || !entity || (entity->m_dwState & ESB_DYING) || !IsNoticeable(projectile->m_nKind)) {
		return;
	}
	const QVec3 way = entity->origin - GetEyePosition();
	const bool isNoticed = VectorLength(way) < NOTICE_DISTANCE || CosineBetween(GetLookDirection(), way) >= m_fViewAngleCos;
	TDangerPool& pool = m_DangerRecords;
	i32 own = -1, oldest = -1;
	for (i32 i = pool.nHead, next; i != -1; i = next) {
		next = pool.records[i].nNext;
		if (!GetDanger(pool.records[i])) {
			pool.Free(i);
		} else if (pool.records[i].nUid == entity->m_nUID) {
			own = i;
		} else if (oldest == -1 || pool.records[i].fExpiryTime < pool.records[oldest].fExpiryTime) {
			oldest = i;
		}
	}
	if (!isNoticed) {
		return;
	}
	if (own == -1) {
		own = pool.Alloc();
		if (own == -1) {
			own = oldest;
		}
		TDangerRecord& record = pool.records[own];
		record.nEntity = entity->dwNumber;
		record.nUid = entity->m_nUID;
		record.nKind = projectile->m_nKind;
		record.fIgnoreUntil = 0;
		record.pszTest = nullptr;
	}
	TDangerRecord& record = pool.records[own];
	record.fExpiryTime = g_fAITime + MEMORY + SPREAD * RandomShare();
	record.vPosition = entity->origin;
	record.vVelocity = entity->m_vVelocity;
}

// --- Judging

static QVec3 GetBoxPoint(CActor& actor, f32& halfDiagonal) {
	const BBox& box = *actor.GetLocalBox();
	const QVec3 half = (box.max - box.min) * 0.5f;
	halfDiagonal = VectorLength(half);
	return actor.origin + half;
}

// This danger only counts when he can't get away because his place is blocked.
f32 CActor::GetSlowProjectileDanger(const TDangerRecord& record, const CAIProjectileInfo& info) {
	static constexpr f32 LEAST = 60;
	const i32 kind = record.nKind;
	if ((kind >= EPK_ROCKET && kind <= EPK_CONTACT) || (kind >= EPK_RICOCHET && kind <= EPK_SHELL2)) {
		return 0;
	}
	f32 unused;
	const f32 distance = Distance(record.vPosition, GetBoxPoint(*this, unused));
	const TNavNode* node = distance < info.m_fRadius ? GetFrameNode() : nullptr;
	const bool isBarred = node && (g_pGroundNodes->states[node->id].flags & NSF_UNPASSABLE);
	return isBarred ? (1 - distance / info.m_fRadius) * (100 - LEAST) + LEAST : 0;
}

// One half depends on how directly it flies at the actor, the other on whether it arrives before it explodes.
f32 CActor::GetMovingProjectileDanger(const TDangerRecord& record, CAIProjectileInfo& info, f32 speed) {
	static constexpr f32 HERE = 0.00001f;
	if (info.m_OwnerUid == m_nUID) {
		return 0;
	}
	f32 margin;
	const QVec3 body = GetBoxPoint(*this, margin);
	const QVec3 way = body - record.vPosition;
	const f32 distance = VectorLength(way);
	margin += (record.nKind == EPK_SHELL1 || record.nKind == EPK_SHELL2 ? 2.5f : 1.5f) * info.m_fRadius;
	const f32 cosine = CosineBetween(way, record.vVelocity);
	if (PointLineDistance(body, record.vPosition, record.vPosition + record.vVelocity) > margin || cosine <= 0) {
		return 0;
	}
	const f32 reach = speed * info.GetParam(i32(distance)) + margin;
	if (distance / 2 > reach) {
		return 0;
	}
	const f32 arrival = reach >= distance || distance <= HERE ? 100 : 100 * reach / distance;
	return 0.5f * 100 * cosine + 0.5f * arrival;
}

f32 CActor::JudgeDanger(TDangerRecord& record, CAIProjectileInfo& info, f32 distance) {
	static constexpr f32 SLOW = 1000;
	const f32 speed = VectorLength(record.vVelocity);
	if (m_dwActorControl & AICS_SELFSTOPPED) {
		if (speed < SLOW) {
			record.pszTest = "( blSelfStoped && flVelocity < flProjectileSpeedMin )";
			return 100 * (1 - distance / (2 * info.m_fRadius));
		}
		record.pszTest = "( blSelfStoped && flVelocity >= flProjectileSpeedMin )";
		return GetMovingProjectileDanger(record, info, speed);
	}
	if (speed < SLOW) {
		record.pszTest = "( !blSelfStoped && flVelocity < flProjectileSpeedMin )";
		return GetSlowProjectileDanger(record, info);
	}
	if (m_flVelocity > speed) {
		record.pszTest = "( !blSelfStoped && flVelocity >= flProjectileSpeedMin ) && ( m_flVelocity > flVelocity )";
		return GetSlowProjectileDanger(record, info);
	}
	record.pszTest = "( !blSelfStoped && flVelocity >= flProjectileSpeedMin ) && ( m_flVelocity <= flVelocity )";
	return GetMovingProjectileDanger(record, info, speed);
}

// Who runs towards a grenade must stop before he is there.
i32 CActor::AIR_CheckDangerestProjectile() {
	static constexpr f32 LEAST_DANGER = 40, FARTHEST = 6000, MEMORY = 5, SPREAD = 2, STOPPING_TIME = 0.5f;
	TDangerPool& pool = m_DangerRecords;
	const auto isGood = [&](i32 i) {
		return i >= 0 && i < DANGER_RECORD_COUNT && pool.records[i].nFreeLink == -1 && pool.records[i].fIgnoreUntil <= g_fAITime;
	};
	if (g_bAIPaused || ((m_dwFrameCache & AFC_PROJECTILE) && isGood(m_nDangerousRecord))) {
		return m_nDangerousRecord;
	}
	m_dwFrameCache |= AFC_PROJECTILE;
	m_nDangerousRecord = -1;
	f32 worst = LEAST_DANGER;
	for (i32 i = pool.nHead, next; i != -1; i = next) {
		TDangerRecord& record = pool.records[i];
		next = record.nNext;
		CEntity* entity = GetDanger(record);
		if (!entity) {
			pool.Free(i);
			continue;
		}
		if (record.fIgnoreUntil > g_fAITime) {
			continue;
		}
		record.vPosition = entity->origin;
		record.vVelocity = entity->m_vVelocity;
		const f32 distance = std::min(Distance(record.vPosition, origin), Distance(record.vPosition, origin + m_vVelocity * STOPPING_TIME));
		const f32 danger = distance <= FARTHEST ? JudgeDanger(record, *entity->GetProjectileInfo(), distance) : 0;
		if (danger > worst) {
			worst = danger;
			m_nDangerousRecord = i;
		}
	}
	if (m_nDangerousRecord != -1) {
		pool.records[m_nDangerousRecord].fExpiryTime += MEMORY + SPREAD * RandomShare();
	}
	return m_nDangerousRecord;
}
