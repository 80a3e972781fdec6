#include "game/physics/objects/physic_grenade.h"

#include <algorithm>

#include "engine/client_effects.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "engine/world.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/ai_timer.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/units.h"
#include "game/creatures/player/statis_manager.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/weapons/weapon.h"

using namespace physics;

CPhysicGrenade::CPhysicGrenade() {
	m_dwType = ET_PHYSICGRENADE;
	m_dwPhysicFlags |= EPHF_NOROOMCHECK;
}

// The effect of a grenade is all that its explosion does.
static const char* GetExplosionName(i32 pool) {
	switch (pool) {
	case POOL_GRENADE_M39:
	case POOL_GRENADE_BIGGUN: return GetGrenadeExplosionName(EWI_GRENADE_M39);
	case POOL_GRENADE_STUN: return GetGrenadeExplosionName(EWI_GRENADE_STUN);
	case POOL_MOLOTOV: return GetGrenadeExplosionName(EWI_MOLOTOV);
	default: return nullptr;
	}
}

void CPhysicGrenade::LoadModel(const char* path) {
	CPhysicItemBase::LoadModel(path);
	const char* explosion = GetExplosionName(m_nPoolType);
	if (g_pEffMgr) {
		if (explosion) {
			m_nExplosionEffect = g_pEffMgr->GetEffectId(explosion);
		}
		m_ProjectileInfo.m_fRadius = g_pEffMgr->GetEffectRadius(m_nExplosionEffect);
	}
}

// --- The throw

// At first the grenade is inside the thrower's body.
void CPhysicGrenade::StopHittingPlayers() {
	static constexpr u32 MULTIPLAYER_TIME = 400, SINGLE_PLAYER_TIME = 500000;
	if (m_pSpace && (dGeomGetCollideBits(m_pSpace) & ECLB_GEOM_PLAYER)) {
		dGeomSetCollideBits(m_pSpace, dGeomGetCollideBits(m_pSpace) & ~ECLB_GEOM_PLAYER);
		dGeomUpdateCollideMask(m_pSpace);
		m_dwPlayerCollideTime = GetOwnTime() + (g_gamemode.Int() != 0 ? MULTIPLAYER_TIME : SINGLE_PLAYER_TIME);
	}
}

void CPhysicGrenade::HitPlayersAgain() {
	m_dwPlayerCollideTime = NEVER;
	if (m_pSpace) {
		dGeomSetCollideBits(m_pSpace, dGeomGetCollideBits(m_pSpace) | ECLB_GEOM_PLAYER);
		dGeomUpdateCollideMask(m_pSpace);
	}
}

static i32 FindRoomAhead(CEntity& thrower, const QVec3& start, const QVec3& direction) {
	static constexpr f32 WAY = 4000;
	const TraceResult way = TraceLevel(start, start + direction * WAY, TRACE_ROOMS, *thrower.GetLocalBox());
	return way.fraction < 1 && way.room >= 0 ? way.room : thrower.room;
}

// Across the way of flight.
static QVec3 GetSpin(const QVec3& direction) {
	static constexpr f32 SPIN = 10, STRAIGHT_UP = 0.999f;
	return direction.y > STRAIGHT_UP ? QVec3{SPIN, 0, 0} : Normalized({direction.z, 0, -direction.x}) * SPIN;
}

void CPhysicGrenade::Throw(const QVec3& start, const QVec3& velocity, CEntity* thrower) {
	static constexpr f32 AHEAD_OF_OTHERS = 1000;
	static constexpr u32 FUSE_TIME = 4000;
	static constexpr i32 FLYING_GRENADE = 6, FOR_GOOD = 10'000'000;
	const QVec3 direction = Normalized(velocity);
	const QEuler flight = VectorToAngles(velocity);
	const bool isPlayer = thrower->m_dwType & ET_PLAYER;
	room = isPlayer ? thrower->room : FindRoomAhead(*thrower, start, direction);
	PutAt(start, flight, localBox);
	TakeFromPool();
	if (isPlayer) {
		StopHittingPlayers();
	}
	PutBody(isPlayer ? start : start + direction * AHEAD_OF_OTHERS, AxesFromAngles(flight).rows);
	if (m_pBody) {
		const QVec3 speed = ToPhysic(velocity), spin = GetSpin(direction);
		dBodySetLinearVel(m_pBody, speed.x, speed.y, speed.z);
		dBodySetAngularVel(m_pBody, spin.x, spin.y, spin.z);
	}
	m_ProjectileInfo.m_nKind = FLYING_GRENADE;
	m_dwPlaceTime = GetOwnTime();
	m_dwFuseTime = GetOwnTime() + FUSE_TIME;
	m_fDamageMass = 0;
	// Asleep it would never explode.
	g_pEM->WakeEntity(this, FOR_GOOD);
}

void CPhysicGrenade::SetFuse(f32 seconds, const TSplinterParameters* splinters) {
	m_dwFuseTime = GetOwnTime() + FloatToInt(seconds * 1000);
	m_fHealth = m_fMaxHitPoints;
	m_bHasSplinters = splinters;
	m_Splinters = splinters ? *splinters : TSplinterParameters();
}

void CPhysicGrenade::ReturnToPool() {
	if (IsRemoved()) {
		return;
	}
	CPhysicItemBase::ReturnToPool();
	m_ProjectileInfo.Unregister();
	if (m_dwPlayerCollideTime != NEVER) {
		HitPlayersAgain();
	}
}

// --- Flying and lying

bool CPhysicGrenade::IsDue() const {
	return m_nPoolType == POOL_MOLOTOV ? bool(m_dwPhysicFlags2 & EPHF2_HARDCONTACT) : GetOwnTime() > m_dwFuseTime;
}

i32 CPhysicGrenade::Update() {
	static constexpr f32 SLOW = 1000;
	if (IsHidden()) {
		return CPhysicItemBase::Update();
	}
	EndJumpSince(m_dwPlaceTime);
	if (GetOwnTime() > m_dwPlayerCollideTime) {
		HitPlayersAgain();
	}
	if (IsDue()) {
		ProcessQueue(g_pEM->GetEntityAt(dwNumber) != this);
		if (!IsRemoved()) {
			m_dwPhysicFlags2 &= ~EPHF2_HARDCONTACT;
			Explode();
		}
		return 0;
	}
	if (VectorLength(m_vVelocity) < SLOW) {
		BlockNodes();
	}
	return CPhysicItemBase::Update();
}

// Keeps others away as long as the grenade lies there. The nodes are searched again only when it has rolled on.
void CPhysicGrenade::BlockNodes() {
	static constexpr f32 TIME = 0.1f;
	if (!g_pGroundNodes || g_pGroundNodes->nodeCount == 0) {
		return;
	}
	if (m_nNearestNodeStamp != g_nAIFrame || !m_pNearestNode) {
		m_pNearestNode = GetNearestNode();
	}
	if (!m_pNearestNode) {
		return;
	}
	if (m_pBlockedFrom != m_pNearestNode) {
		m_pBlockedFrom = m_pNearestNode;
		m_nBlocked = g_pGroundNodes->CollectAround(*m_pNearestNode, m_ProjectileInfo.m_fRadius, m_Blocked, MOST_BLOCKED);
	}
	for (i32 i = 0; i < m_nBlocked; i++) {
		g_pGroundNodes->states[m_Blocked[i]].SetUnPassable(TIME, NO_ENTITY);
	}
}

// --- The explosion

void CPhysicGrenade::ShootSplinter(const QVec3& direction, f32 damage) {
	TShotValues values;
	values.damage = damage;
	values.hitEffect = EFX_BULLET_HIT;
	values.ricochetEffect = EFX_BULLET_RICOCHET;
	values.range = 100000;
	values.meansOfDeath = MOD_GRENADE_M39;
	values.flags = ESF_FIREARM | ESF_SPLINTER;
	TLeadShot shot;
	shot.Init(this, origin, direction, values);
	CWeapon::AddLeadShot(shot);
}

// Level or upward, never down.
void CPhysicGrenade::ShootSplinters() {
	const f32 least = m_Splinters.m_fSplinterMinDamage, spread = m_Splinters.m_fSplinterMaxDamage - least;
	for (i32 i = 0; i < m_Splinters.m_nNumSplinters; i++) {
		QVec3 direction;
		direction.x = RandomPart() - 0.5f;
		direction.y = RandomPart() * 0.5f;
		direction.z = RandomPart() - 0.5f;
		ShootSplinter(Normalized(direction), least + RandomPart() * spread);
	}
}

// Makes a nearby shield show that it catches some splinters, although they do no damage.
void CPhysicGrenade::ShootAtShield() {
	if (!g_pStatisManager || !g_pStatisManager->IsOn() || !(m_Splinters.m_fFakeSplintersMaxDistance > 0)) {
		return;
	}
	QVec3 centre;
	g_pStatisManager->GetCenter(centre);
	const i32 most = m_Splinters.m_nMaxFakeSplinters;
	const f32 nearness = 1 - Distance(centre, origin) / m_Splinters.m_fFakeSplintersMaxDistance;
	const i32 count = std::clamp(FloatToInt(f32(most) * nearness), 0, std::max(most, 0));
	for (i32 i = 0; i < count; i++) {
		if (f32(Random() % 100) < m_Splinters.m_fFakeSplinterChance) {
			QVec3 direction;
			RandomUnitVector(&direction);
			ShootSplinter(centre - direction * g_pStatisManager->m_Parameters.m_fMinRadius - origin, 0);
		}
	}
}

void CPhysicGrenade::Explode() {
	if (m_bHasSplinters) {
		ShootSplinters();
		ShootAtShield();
	}
	if (g_pEffMgr) {
		g_pEffMgr->CreateEffect(m_nExplosionEffect, this, origin, {}, 0);
	}
	ReturnToPool();
}

// --- Saving

void CPhysicGrenade::Archive(CMedia& media) {
	media.Forget([this] { m_pBlockedFrom = nullptr; });
	CPhysicItemBase::Archive(media);
	m_ProjectileInfo.Archive(media);
	ArchiveEffectId(media, m_nExplosionEffect);
	ArchiveGameTime(media, m_dwFuseTime);
	ArchiveGameTime(media, m_dwPlaceTime);
	ArchiveGameTime(media, m_dwPlayerCollideTime);
	media.Archive(m_fMaxHitPoints);
	media.Archive(m_bHasSplinters);
	if (m_bHasSplinters) {
		ArchiveSplinterParameters(m_Splinters, media);
	}
}
