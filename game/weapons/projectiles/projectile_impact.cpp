// How projectiles move along the way of a frame, and what happens when they meet something.
//
// A projectile that ends is deleted first and explodes afterwards, so that its own explosion can't end it again. Whatever
// it has struck takes the damage of the hit, but not of the explosion.
#include <algorithm>
#include <cfloat>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/trace_records.h"
#include "engine/world.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile_kinds.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/shots/radius_damage.h"

static constexpr i32 OFF_COMPASS = 8;

static bool HasContact(const TraceResult& hit) {
	return hit.fraction != 1.0f || hit.startSolid || hit.allSolid;
}

static bool IsFinite(const QVec3& v) {
	const auto isInside = [](f32 value) { return value > -FLT_MAX && value < FLT_MAX; };
	return isInside(v.x) && isInside(v.y) && isInside(v.z);
}

static QVec3 Mirrored(const QVec3& v, const QVec3& normal) {
	return v - normal * (2 * Dot(v, normal));
}

bool CProjectile::Move() {
	if (!(m_dwState & ESB_DELETED)) { // an event may have ended it before it could move
		(this->*GetKind().move)();
	}
	if ((m_dwState & ESB_DELETED) && m_bCompasMark) {
		m_bCompasMark = false;
		g_pEM->UpdateCompasData(origin.x, origin.y, origin.z, m_nUID, dwNumber, OFF_COMPASS);
	}
	return true;
}

// --- What all have in common

// Ignores the owner, so that nobody is struck by his own projectile.
TraceResult CProjectile::TraceTo(const QVec3& target, bool skipOwner) {
	TraceResult result{};
	g_pEM->TraceEx(&result, this, origin, target, localBox, GetKind().passedFaces, 0, skipOwner);
	return result;
}

// Breaks a pane and flies on behind it.
bool CProjectile::PassGlass(const TraceResult& hit, const QVec3& target) {
	CEntity* pane = Has(PKT_PASSES_GLASS) ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	if (!pane || !pane->IsGlass()) {
		return false;
	}
	pane->Send(MakeEvent(ET_CrashGlass, origin, hit.end));
	origin = target;
	return true;
}

void CProjectile::HitEntity(const QVec3& point) {
	static constexpr f32 PUSH_FACTOR = 1.5f;
	CEntity* struck = m_nHitEntity.Get();
	if (!struck || IsOwner(struck->dwNumber)) {
		m_nHitEntity = {};
		return;
	}
	const QVec3 push = Normalized(Way()) * m_fImpactForce;
	if (EventPtr damage = NewDamage(dwNumber, m_nGroundEntity.GetIndex(), m_fDamage, m_nDamageMod, push, origin, origin)) {
		struck->Post(std::move(damage));
	}
	PostPhysicPush(*struck, dwNumber, m_fImpactForce * PUSH_FACTOR, point, point - Way(), 0, PPK_BLAST);
}

void CProjectile::Strike(const TraceResult& hit) {
	m_nHitEntity = TEntityRef::At(hit.entity);
	HitEntity(hit.startSolid ? origin : hit.end);
}

// Without a normal the effect points back along the flight.
void CProjectile::Explode(const QVec3* normal) {
	const i32 attacker = m_nGroundEntity.Get() ? m_nGroundEntity.GetIndex() : dwNumber;
	RadiusDamage(origin, m_Info.m_fRadius, m_fSplashDamage, m_fImpactForce, m_nSplashMod, attacker, attacker, m_nHitEntity.GetIndex(),
	             m_fSplashPush, -1, -1);
	if (m_nExplosionEffect != -1 && g_pEffMgr) {
		g_pEffMgr->CreateEffect(m_nExplosionEffect, this, origin, normal ? *normal : -Normalized(Way()), 0);
	}
	if (!IsFinite(origin)) {
		DebugPrintf("INVALID ORIGIN FOR EXPLOSION");
	}
}

void CProjectile::End(const TraceResult& hit, const QVec3* normal) {
	Delete();
	Strike(hit);
	Explode(normal);
}

// --- Flames

static constexpr u32 BURNT_TYPES = ET_FREEMOVE | ET_TRIGGER | ET_BREAKABLE | ET_DESTRUCTIBLE;

// Burns at intervals that grow longer than a frame, so the damage covers the time since the last burn.
void CProjectile::Burn() {
	static constexpr f32 BEGIN = 0.7f, STEP = 0.15f; // seconds; BEGIN is the time that must be left
	const f32 timeLeft = f32(m_fTimer), passed = m_fMaxRange - timeLeft;
	if (timeLeft >= BEGIN || passed <= STEP) {
		return;
	}
	static constexpr QVec3 REACH = {800, 800, 800};
	m_fMaxRange = timeLeft;
	EventPtr burn = NewDamage(dwNumber, m_nGroundEntity.GetIndex(), passed * m_fDamage, m_nDamageMod, {}, origin, origin);
	g_pEM->PostEventInBox({origin - REACH, origin + REACH}, BURNT_TYPES, std::move(burn), EF_HIDDEN);
}

void CProjectile::MoveFlame() {
	static constexpr f32 SLOWING = 5500, SLOWEST = 100, LOSS = 0.85f, BOUNCE = 1.3f, STILL = 0.1f, RISE = 0.1f;
	static constexpr f64 OVER = 0.001;
	static constexpr BBox BOX = {{-10, -10, -10}, {10, 10, 10}};
	SetKindValue(std::max(GetKindValue() - SLOWING * m_fFrameTime, SLOWEST));
	const QVec3 target = origin + Way();
	TraceResult hit{};
	g_pEM->Trace(&hit, this, ET_ACTOR | ET_DOOR | ET_TECHNICS | ET_CUSTOM | ET_DOOREX, &origin, &target, &BOX, GetKind().passedFaces);
	if (hit.startSolid) {
		m_vFlight = -m_vFlight;
		SetKindValue(GetKindValue() * LOSS);
	} else {
		origin = hit.end;
		if (hit.fraction < 1) {
			m_vFlight -= hit.normal * (Dot(m_vFlight, hit.normal) * BOUNCE);
			for (f32* part : {&m_vFlight.x, &m_vFlight.y, &m_vFlight.z}) {
				if (std::fabs(*part) < STILL) {
					*part = 0;
				}
			}
			SetKindValue(GetKindValue() * LOSS);
		}
	}
	m_vFlight.y += RISE * m_fFrameTime;
	Burn();
	m_fTimer -= m_fFrameTime;
	if (m_fTimer < OVER) {
		Delete();
	}
}

// --- Rockets and shots

// Whether a point is beside or below the level. What flies above it comes down again.
static bool IsOutsideForGood(const QVec3& point) {
	if (!g_pAIManager) {
		return false;
	}
	const BBox& level = g_pAIManager->m_WorldBounds;
	return point.x < level.min.x || point.x > level.max.x || point.z < level.min.z || point.z > level.max.z || point.y < level.min.y;
}

// A rocket that started inside something explodes at the end of its move.
void CProjectile::MoveRocket() {
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target);
	const QVec3 end = hit.startSolid ? target : hit.end;
	m_fTravelled += Distance(end, origin);
	origin = end;
	const bool isHit = (hit.fraction < 1 || hit.startSolid) && !IsOwner(hit.entity);
	if ((isHit || m_fTravelled > m_fMaxRange || m_fHealth <= 0) && !PassGlass(hit, target)) {
		End(hit, hit.startSolid || hit.fraction == 1 ? nullptr : &hit.normal);
	} else if (IsOutsideForGood(origin)) {
		Delete(); // at its range it would take up a place for up to a minute
	}
	angles = VectorToAngles(m_vFlight);
}

void CProjectile::MoveShot() {
	static constexpr f32 SLOW = 100;
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target);
	m_fTravelled += Distance(hit.end, origin);
	origin = hit.end;
	const bool isBeyondRange = m_fTravelled > m_fMaxRange;
	const bool ends = (HasContact(hit) && !IsOwner(hit.entity)) || (Has(PKT_ENDS_AT_RANGE) && isBeyondRange) ||
	                  (Has(PKT_ENDS_WHEN_SLOW) && VectorLength(m_vFlight) < SLOW) || (Has(PKT_ENDS_WITHOUT_HEALTH) && m_fHealth <= 0);
	if (ends && !PassGlass(hit, target)) {
		End(hit);
	} else if (Has(PKT_VANISHES_AT_RANGE) && isBeyondRange) {
		Delete();
	}
}

// Flies through everything that it strikes. It stops behind its target or at its range, and explodes a second later.
void CProjectile::MoveProximity() {
	static constexpr f64 DELAY = 1;
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target);
	m_fTravelled += VectorLength(Way());
	origin = target;

	const CEntity* prey = m_nTarget.Get();
	const CEntity* owner = m_nGroundEntity.Get();
	const bool hasPassed = prey && owner && m_fTravelled > m_Info.m_fRadius &&
	                       VectorLengthSquared(prey->origin - owner->origin) < VectorLengthSquared(origin - owner->origin);
	if (HasContact(hit) && !IsOwner(hit.entity) && g_pEM->GetEntityAt(hit.entity) && !PassGlass(hit, target)) {
		Strike(hit);
	}
	if ((hasPassed || m_fTravelled > m_fMaxRange) && m_fDetonateTime < 0) {
		m_fDetonateTime = GetGameMoment() + DELAY;
		m_vFlight = {};
	}
	if (m_fDetonateTime > 0 && m_fDetonateTime < GetGameMoment()) {
		Delete();
		Explode(nullptr);
	}
}

// --- What bounces

// A projectile that falls slowly comes to rest.
void CProjectile::Bounce(const QVec3& normal) {
	static constexpr f32 GRIP = 0.7f, FAST = 2500, SPIN = 0.001f * 90, CLEARANCE = 10;
	m_vFlight = {m_vFlight.x * GRIP, m_vFlight.y * m_fBounceFactor, m_vFlight.z * GRIP};
	const f32 upright = std::fabs(m_vFlight.y);
	if (upright > std::fabs(m_vFlight.x) + std::fabs(m_vFlight.z) && upright < FAST) {
		m_vFlight = {};
		if (Has(PKT_SPIN_STOPS)) {
			m_vSpin = {};
		}
		return;
	}
	m_vFlight = Mirrored(m_vFlight, normal);
	if (Has(PKT_GONE_WHEN_ENDLESS) && !IsFinite(m_vFlight)) {
		Delete();
	}
	const f32 spin = VectorLength(m_vFlight) * SPIN;
	m_vSpin.elevation = RandomSpan() * spin;
	m_vSpin.heading = RandomSpan() * spin;
	origin += normal * CLEARANCE;
}

void CProjectile::MoveGrenade() {
	static constexpr u32 SETS_OFF = ET_ACTOR | ET_PLAYER | ET_TECHNICS | ET_RAGDOLL;
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target);
	m_fTravelled += Distance(hit.end, origin);
	origin = hit.end;
	if (HasContact(hit)) {
		const CEntity* struck = g_pEM->GetEntityAt(hit.entity);
		if (struck && !IsOwner(hit.entity) && (struck->m_dwType & SETS_OFF)) {
			m_fHealth = 0;
		} else if (!PassGlass(hit, target)) {
			Bounce(hit.normal);
		}
	}
	if (m_fHealth <= 0 && !(m_dwState & ESB_DELETED)) {
		Delete();
		Explode(nullptr);
	}
	if (Has(PKT_ENDS_SOUND)) {
		nLoopSound = -1;
	}
}

void CProjectile::MoveRicochet() {
	static constexpr f32 SPARES_OWNER = 1400, LOSS = 0.5f, WEAKEST = 0.5f;
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target, m_fTravelled < SPARES_OWNER);
	m_fTravelled += Distance(hit.end, origin);
	origin = hit.end;
	if (m_fTravelled > m_fMaxRange) {
		Delete();
		Explode(nullptr);
		return;
	}
	if (!HasContact(hit) || PassGlass(hit, target)) {
		return;
	}
	const CEntity* struck = g_pEM->GetEntityAt(hit.entity);
	if (struck && (struck->m_dwType & ET_VULNERABLE)) {
		End(hit);
		return;
	}
	m_vFlight = Mirrored(m_vFlight, hit.normal);
	m_fDamage *= LOSS;
	if (m_fDamage < WEAKEST || !IsFinite(m_vFlight)) {
		Delete();
	}
}

// --- Torpedoes

// Swims just below the surface, heading for the target horizontally.
void CProjectile::SwimOnSurface(const QVec3& surface) {
	static constexpr f32 DEPTH = 300;
	m_vFlight.y = 0;
	origin = surface - QVec3{0, DEPTH, 0};
	if (const CEntity* target = m_nTarget.Get()) {
		const QVec3 way = Horizontal(target->origin - origin);
		angles.heading = VectorYaw(way);
		m_vFlight = Normalized(way) * VectorLength(m_vFlight);
	}
	if (m_fHealth < 0) {
		Delete();
		const i32 splash = g_pEffMgr ? g_pEffMgr->GetEffectId("water_splash_big") : -1;
		if (splash != -1) {
			g_pEffMgr->CreateEffect(splash, this, origin, {0, 1, 0}, 0);
		}
	}
}

void CProjectile::MoveTorpedo() {
	static constexpr QVec3 ABOVE = {0, 5000, 0};
	static constexpr i32 NO_WATER_MODEL = 0x12001;
	static constexpr BBox POINT = {};
	const QVec3 from = origin, target = origin + Way();
	if (m_dwKindParam != TORPEDO_RELEASED) {
		m_fTravelled += VectorLength(Way());
		origin = target;
		if (m_nGroundEntity.Get()) {
			return; // its time starts when it is sent off or loses its launcher
		}
	} else {
		const QVec3 above = from + ABOVE;
		TraceResult water{};
		water.room = NO_WATER_MODEL;
		gm->pWorld->Trace(&water, &above, &target, &POINT, TRACE_WATER_SURFACES);
		if (HasContact(water)) {
			SwimOnSurface(water.end);
		} else {
			origin = target;
		}
		// Traces along the whole way, and against entities too. Otherwise it would pass through the ships it is meant for.
		const QVec3 to = origin;
		TraceResult hit{};
		g_pEM->TraceEx(&hit, this, from, to, POINT, GetKind().passedFaces, 0, true);
		m_fTravelled += Distance(hit.end, from);
		if (HasContact(hit) && !IsOwner(hit.entity) && !(m_dwState & ESB_DELETED) && !PassGlass(hit, to)) {
			origin = hit.end;
			End(hit);
		}
	}
	m_fTimer -= m_fFrameTime;
	if (m_fTimer < 0) {
		Delete();
	}
}

// --- Homing missiles

bool CProjectile::EndsInShield() {
	if (!g_pStatisManager || !g_pStatisManager->IsOn()) {
		return false;
	}
	CEntity* owner = g_pStatisManager->GetOwner();
	if (!owner || owner->m_dwType != ET_PLAYER || !g_pStatisManager->IsInsideField(origin)) {
		return false;
	}
	Delete();
	Explode(nullptr);
	static_cast<CPlayer*>(owner)->m_EmotionSystem.OnExplodeDamage(m_fShieldDamage);
	return true;
}

// Passes through the level, and ends at anything else that it strikes.
void CProjectile::MoveHoming() {
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target);
	m_fTravelled += Distance(hit.end, origin);
	origin = target;
	if (EndsInShield()) {
		return;
	}
	if (m_fHealth <= 0 || (hit.entity != NO_ENTITY && !IsOwner(hit.entity))) {
		End(hit);
	} else if (m_fTimer < GetGameMoment()) {
		Delete();
		Explode(nullptr);
	} else {
		angles = VectorToAngles(m_vFlight);
		if (g_pAIManager && !BBoxContainsPoint(g_pAIManager->m_WorldBounds, origin)) {
			Delete(); // without a target it would fly on for ever
		}
	}
}

// --- Bodies

// Turned as little as possible.
void CProjectile::LieOnFloor(const QVec3& normal) {
	static constexpr f32 FLOOR = 0.707f;
	if (normal.y > FLOOR) {
		angles = VectorToAngles(Cross(normal, Cross(AngleForward(angles), normal)));
	}
}

void CProjectile::MoveBody() {
	const QVec3 target = origin + Way();
	const TraceResult hit = TraceTo(target);
	if (!HasContact(hit) || IsOwner(hit.entity)) {
		origin = target;
		m_fTravelled += VectorLength(Way());
	} else if (!hit.startSolid && !hit.allSolid) {
		origin = hit.end;
		LieOnFloor(hit.normal);
	}
	if (m_fTimer >= 0 && (m_fTravelled > m_fMaxRange || m_fTimer < GetGameMoment())) {
		Delete();
	}
	AdvanceModel();
}
