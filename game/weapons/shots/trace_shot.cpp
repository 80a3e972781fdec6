// Traces a shot and does everything that follows from its hits.
//
// A shot is traced in segments. When it continues after a hit (through a creature or a pane, or off a hard surface), the
// next segment is a shot of its own. That one runs to its end before this one shows its tracer and leaves its mark.
#include <algorithm>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/player/emotion_types.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/items/items_table.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/shots/radius_damage.h"
#include "game/weapons/shots/weapon_traces.h"
#include "game/weapons/weapon.h"

QVec3 SpreadDirection(const QVec3& direction, f32 horizontal, f32 vertical) {
	QEuler angles = VectorToAngles(direction);
	angles.elevation += RandomSpan() * vertical;
	angles.heading += RandomSpan() * horizontal;
	return Normalized(AngleForward(angles));
}

namespace {

class ShotSegment {
public:
	ShotSegment(CEntity& shooter, const QVec3& start, const QVec3& direction, const TShotValues& shot, CEntity* alsoIgnored,
	            const TCameraKickInfo* kick)
		: m_Shooter(shooter), m_vStart(start), m_Shot(shot), m_pAlsoIgnored(alsoIgnored), m_pKick(kick),
		  m_vDirection(SpreadDirection(direction, shot.horizontalSpread, shot.verticalSpread)),
		  m_vFullEnd(start + m_vDirection * shot.range), m_nMod(shot.meansOfDeath) {}

	bool Run(QVec3* hitPoint);

private:
	bool IsHit() const { return m_Hit.startSolid || m_Hit.fraction < 1; }
	bool IsHitAtPoint() const { return !m_Hit.startSolid && m_Hit.fraction < 1; }
	bool IsCreatureHit() const { return m_pStruck && (m_pStruck->m_dwType & ET_MONSTER); }
	i32 GetKind() const { return GetPlainMod(m_Shot.meansOfDeath); }
	i32 GetStruckIndex() const { return m_pStruck ? m_pStruck->dwNumber : NO_ENTITY; }

	void Sweep();
	bool IsStoppedByField() const;
	QVec3 GetWayPast() const;
	void TellMissedShot();
	void GoThroughCreature();
	bool IsStrayAtFriend() const;
	void HurtStruck(const QVec3& push);
	void KickCamera();
	bool IsZoneBehindArmor() const;
	void PushStruck();
	void GoOnBehindHit(QVec3* hitPoint);
	bool CanRicochet(f32 cosine) const;
	void SendImpact(i32 effect);
	void SendTracer();
	void SendMark();

	CEntity& m_Shooter;
	const QVec3 m_vStart;
	const TShotValues& m_Shot;
	CEntity* m_pAlsoIgnored;
	const TCameraKickInfo* m_pKick;
	const QVec3 m_vDirection;
	const QVec3 m_vFullEnd;
	TraceResult m_Hit = {};
	CEntity* m_pStruck = nullptr;
	f32 m_fDamage = 0;   // includes the shooter's strength
	i32 m_nMod;          // includes the flags of the hit zone
	ClientFXRecord m_Fx; // reused: each effect keeps what the previous one has set
};

} // namespace

// --- The flight

void ShotSegment::Sweep() {
	const f32 half = m_Shot.size / 2;
	const BBox box = {{-half, -half, -half}, {half, half, half}};
	CMonster* monster = GetCreature(&m_Shooter);
	u32 flags = 0;
	if (IsPiercingMod(GetKind())) {
		flags |= WTF_PIERCING;
	}
	if (!monster || monster->RollPierceChance(GetKind())) {
		flags |= WTF_RANDOM_FIRE;
	}
	WeaponTraceLineB(m_Hit, &m_Shooter, m_pAlsoIgnored, m_vStart, m_vFullEnd, box, flags);
	m_pStruck = IsHit() ? g_pEM->GetEntityAt(m_Hit.entity) : nullptr;
}

// The bullet-catching field stops everything that enters or leaves it before the hit.
bool ShotSegment::IsStoppedByField() const {
	CEntity* owner = g_pStatisManager && g_pStatisManager->IsOn() ? g_pStatisManager->GetOwner() : nullptr;
	if (!owner || !IsHitAtPoint() || m_Hit.allSolid) {
		return false;
	}
	QVec3 centre;
	owner->GetCenter(centre);
	const f32 radius = g_pStatisManager->m_Parameters.m_fMaxRadius;
	if (Distance(m_vStart, centre) < radius) {
		return Distance(m_Hit.end, centre) >= radius;
	}
	QVec3 entry = m_vStart;
	return g_pStatisManager->CatchBullet(entry, m_vDirection) && Distance(m_vStart, entry) < Distance(m_vStart, m_Hit.end);
}

// A point beside the creature, half the diagonal of its box away.
QVec3 ShotSegment::GetWayPast() const {
	QVec3 centre;
	m_pStruck->GetCenter(centre);
	const BBox& box = *m_pStruck->GetLocalBox();
	const QVec3 aside = Normalized(Cross(m_Hit.end - m_vStart, centre - m_vStart));
	return m_Hit.end + aside * (Distance(box.min, box.max) * 0.5f) - m_vStart;
}

bool ShotSegment::Run(QVec3* hitPoint) {
	Sweep();
	if (IsStoppedByField()) {
		return false;
	}
	static constexpr f32 THICK = 0.001f;
	TShotValues straight = m_Shot;
	straight.horizontalSpread = straight.verticalSpread = 0;
	straight.size = 0;
	if (m_Shot.size > THICK && m_pStruck && !m_pStruck->IsCreature()) {
		return CWeapon::TraceShot(&m_Shooter, m_vStart, m_vDirection, straight, hitPoint, m_pAlsoIgnored, m_pKick);
	}
	if ((m_Shot.flags & ESF_NEAR_MISS) && IsCreatureHit() && !m_Hit.startSolid) {
		straight.damage = 0;
		straight.carried = 0;
		straight.flags &= ~ESF_NEAR_MISS;
		return CWeapon::TraceShot(&m_Shooter, m_vStart, GetWayPast(), straight, hitPoint, m_pAlsoIgnored, m_pKick);
	}

	m_fDamage = m_Shot.damage * (IsDoubleDamageShooter(&m_Shooter) ? 2.0f : 1.0f) * GetShooterDamageFactor(&m_Shooter);
	if (hitPoint && IsHit()) {
		*hitPoint = m_Hit.startSolid ? m_vStart : m_Hit.end;
	}
	TellMissedShot();
	GoThroughCreature();
	const QVec3 push = m_vDirection * m_Shot.force;
	HurtStruck(push);
	PushStruck();
	if (IsHit()) {
		static constexpr QVec3 NEAR = {10, 10, 10};
		EventPtr damage = NewDamage(NO_ENTITY, m_Shooter.dwNumber, m_fDamage, m_nMod, push);
		g_pEM->PostEventInBoxFlags({m_Hit.end - NEAR, m_Hit.end + NEAR}, ET_TRIGGER, std::move(damage), EF_HIDDEN, EF_NOT_SOLID);
	}
	if (IsHitAtPoint()) {
		GoOnBehindHit(hitPoint);
	}
	SendTracer();
	SendMark();
	CLuaScript::OnShoting(m_Shooter.dwNumber, m_nMod, m_fDamage);
	return IsHit();
}

// --- What is hit

void ShotSegment::TellMissedShot() {
	if (!(m_Shooter.m_dwType & ET_PLAYER)) {
		return;
	}
	CPlayer& player = static_cast<CPlayer&>(m_Shooter);
	const CMonster* victim = GetCreature(m_pStruck);
	if (!victim || !IsEnemyParty(i32(victim->m_nParty), i32(player.m_nParty))) {
		player.m_EmotionSystem.ProcessEmotionEvent(ESE_SHOT_MISS);
	}
}

void ShotSegment::GoThroughCreature() {
	static constexpr f32 BEHIND = 300;
	if (!IsCreatureHit() || f32(Random() % 100) >= m_Shot.passChance) {
		return;
	}
	TShotValues further = m_Shot;
	further.horizontalSpread *= 0.1f;
	further.verticalSpread *= 0.1f;
	const QVec3 from = m_Hit.startSolid ? m_vStart : m_Hit.end;
	CWeapon::TraceShot(&m_Shooter, from + m_vDirection * (BEHIND + m_Shot.size), m_vDirection, further, nullptr, m_pStruck);
}

// A soldier's bullet that was turned aside from an enemy does no damage. Friends who stand there shouldn't feel it either.
bool ShotSegment::IsStrayAtFriend() const {
	const CMonster *shooter = GetCreature(&m_Shooter), *victim = GetCreature(m_pStruck);
	return m_Shot.damage <= 0 && shooter && victim && shooter->m_dwType != ET_PLAYER &&
	       IsFriendParty(i32(shooter->m_nParty), i32(victim->m_nParty));
}

void ShotSegment::HurtStruck(const QVec3& push) {
	if (!m_pStruck || !(m_pStruck->m_dwType & ET_VULNERABLE) || IsStrayAtFriend()) {
		return;
	}
	m_nMod |= m_pStruck->GetHitZoneModFlags(m_Hit.end, m_Hit.zone);
	if (EventPtr damage = NewDamage(NO_ENTITY, m_Shooter.dwNumber, m_fDamage, m_nMod, push, m_vStart, m_Hit.end)) {
		damage->args.AddInt(m_Hit.zone);
		damage->args.AddInt(m_Hit.zoneDetail);
		m_pStruck->Post(std::move(damage));
	}
	KickCamera();
}

void ShotSegment::KickCamera() {
	if (!m_pKick || !RollCameraKick(*m_pKick) || g_pEM->GetEntityAt(m_Shooter.dwNumber) != &m_Shooter) {
		return;
	}
	const QVec3 way = m_Hit.end - m_vStart;
	const f32 distance = VectorLength(way), near = m_pKick->m_fMinDistance, far = m_pKick->m_fMaxDistance;
	if (distance >= far) {
		return;
	}
	const f32 share = distance < near ? 1.0f : 1.0f - (distance - near) / (far - near);
	if (share > 0) {
		PostCameraKick(*m_pStruck, way, std::min(share, 1.0f) * m_pKick->m_fKickDistance, *m_pKick);
	}
}

// On a ragdoll, worn items absorb the shot.
bool ShotSegment::IsZoneBehindArmor() const {
	static constexpr i32 PASSED_ITEMS = 0x30000;
	static constexpr i32 MOST_ZONES = 200;
	if (m_Hit.zoneDetail & PASSED_ITEMS) {
		return true;
	}
	CHitZoneSet* zones = static_cast<CRagdollPhysic*>(m_pStruck)->m_pHitZones;
	const i32 zone = m_Hit.zone;
	return zones && zone >= 0 && zone < std::min(MOST_ZONES, zones->m_nZones) &&
	       ((zones->m_pZones[zone].dwItemFlags & ITF_ARMOR) || !zones->IsZoneDamageable(zone));
}

void ShotSegment::PushStruck() {
	if (!m_pStruck || !(m_pStruck->m_dwType & ET_ODEPHYSIC)) {
		return;
	}
	i32 kind = PPK_SHOT;
	if (!(m_pStruck->m_dwType & ET_RAGDOLL) || !IsZoneBehindArmor()) {
		kind = IsHeavyHitMod(GetKind()) ? PPK_HEAVY_HIT : PPK_SHOT_HIT;
	}
	if (m_Shot.flags & ESF_HEAVY_PUSH) {
		kind |= PPK_HEAVY_PUSH;
	}
	PostPhysicPush(*m_pStruck, m_Shooter.dwNumber, m_Shot.force, m_Hit.end, m_vStart, m_Hit.part, kind);
	if (EventPtr damage = NewDamage(NO_ENTITY, m_Shooter.dwNumber, m_fDamage, m_nMod, {}, m_vStart, m_Hit.end)) {
		damage->args.AddInt(m_Hit.zone);
		damage->args.AddInt(m_Hit.zoneDetail);
		m_pStruck->Post(std::move(damage));
	}
}

// --- Behind the hit

bool ShotSegment::CanRicochet(f32 cosine) const {
	static constexpr f32 STEEPEST = 0.707f;
	if (m_Shot.ricochets == 0 || std::abs(cosine) >= STEEPEST) {
		return false;
	}
	CPhysicSurfaces* surfaces = g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
	switch (surfaces ? surfaces->GetSurfaceEffect(m_Hit.surface >> 8) : m_Hit.surface >> 8) {
	case SURFACE_METAL:
	case SURFACE_BETON:
	case SURFACE_KAFEL: return true;
	default: return false;
	}
}

void ShotSegment::GoOnBehindHit(QVec3* hitPoint) {
	static constexpr f32 NOISE_RADIUS = 10000;
	if (m_Shot.flags & ESF_AI_NOISE) {
		ReportShotImpact(&m_Shooter, m_Hit.end, NOISE_RADIUS);
	}
	const f32 left = 1 - m_Hit.fraction;
	TShotValues further = m_Shot;
	if (m_pStruck && m_pStruck->IsGlass()) {
		further.force *= left;
		further.range *= 0.75f * left;
		CWeapon::TraceShot(&m_Shooter, m_Hit.end, m_vDirection, further, hitPoint, m_pStruck);
		return;
	}
	const f32 cosine = Dot(m_vDirection, m_Hit.normal);
	if (CanRicochet(cosine)) {
		SendImpact(m_Shot.ricochetEffect);
		further.force *= 0.5f * left;
		further.horizontalSpread *= 0.1f;
		further.verticalSpread *= 0.1f;
		further.range *= 0.25f * left;
		further.ricochets--;
		further.flags &= ~ESF_TRACER_FROM_SHOOTER;
		const QVec3 away = m_vDirection - m_Hit.normal * (cosine * (2.0f + 1.5f * RandomSpan()));
		CWeapon::TraceShot(&m_Shooter, m_Hit.end, away, further, hitPoint);
		return;
	}
	SendImpact(m_Shot.hitEffect);
	if (!IsCreatureHit() && m_Shot.splashDamage > 0 && m_Shot.splashRadius > 0) {
		RadiusDamage(m_Hit.end, m_Shot.splashRadius, m_Shot.splashDamage, m_Shot.force, MOD_ROCKET_SPLASH, NO_ENTITY,
		             g_gamemode ? m_Shooter.dwNumber : NO_ENTITY, NO_ENTITY, -1, -1, -1);
	}
}

// --- What clients see

// Leaves the marks of a beam, which are described by a plane instead of a second point.
static void SendPlaneHit(ClientFXRecord& fx, const QVec3& point, const QVec3& normal, i32 info) {
	fx.type = EFX_PLANE_HIT;
	fx.origin = point;
	fx.auxpos = normal;
	fx.info = info;
	fx.flags = FXF_ORIGIN | FXF_INFO | FXF_AUXPOS;
	gm->SendClientFX(fx);
}

static void SetNormal(ClientFXRecord& fx, const QVec3& normal) {
	fx.extra[0] = normal.x;
	fx.extra[1] = normal.y;
	fx.extra[2] = normal.z;
}

void ShotSegment::SendImpact(i32 effect) {
	static constexpr u32 ENTITY_HIT = 0x200;
	if (m_Shot.flags & ESF_IMPACT_EFFECTS) {
		m_Fx.originator = GetStruckIndex();
		m_Fx.type = effect;
		m_Fx.info = m_Hit.surface >> 8;
		m_Fx.origin = m_Hit.end;
		m_Fx.auxpos = m_vStart;
		SetNormal(m_Fx, m_Hit.normal);
		m_Fx.entity = m_pStruck ? m_pStruck->UsesMetalMark() : 1;
		m_Fx.flags = FXF_ORIGIN | FXF_INFO | FXF_ENTITY | FXF_AUXPOS | FXF_EXTRA | (m_pStruck ? ENTITY_HIT : 0);
		gm->SendClientFX(m_Fx);
	} else if (m_Shot.flags & ESF_PLANE_HIT) {
		SendPlaneHit(m_Fx, m_Hit.end, m_Hit.normal, 0);
	}
}

static i32 GetTracerStyle(u32 flags) {
	return flags & ESF_TRACER_STYLE3 ? 3 : flags & ESF_TRACER_STYLE1 ? 1 : flags & ESF_TRACER_STYLE2 ? 2 : flags & ESF_SPLINTER ? 4 : 0;
}

static bool IsSlowMotion() {
	const CSysTimer* parent = g_pSysTimer->parent;
	return g_pSysTimer->timeScale * (parent ? parent->timeScale : 1.0f) < 1.0f;
}

void ShotSegment::SendTracer() {
	if ((m_Shot.flags & ESF_NO_TRACE) || !((m_Shot.flags & ESF_TRACER_ALWAYS) || IsSlowMotion())) {
		return;
	}
	m_Fx.originator = m_Shot.flags & ESF_TRACER_FROM_SHOOTER ? m_Shooter.dwNumber : NO_ENTITY;
	m_Fx.type = EFX_BULLET_TRACER;
	m_Fx.info = GetTracerStyle(m_Shot.flags);
	m_Fx.origin = m_Hit.fraction < 1 ? m_Hit.end : m_vFullEnd;
	m_Fx.auxpos = m_vStart;
	m_Fx.flags = FXF_ORIGIN | FXF_INFO | FXF_ENTITY | FXF_AUXPOS;
	gm->SendClientFX(m_Fx);
}

// Leaves a mark on the level behind the target, if the host allows marks there.
void ShotSegment::SendMark() {
	static constexpr i32 MARKS_MASK = 0x300, MARKS_ASKED = 0x12001;
	static constexpr i32 MARK_INFO = 13;
	if (!(m_Shot.flags & (ESF_IMPACT_EFFECTS | ESF_PLANE_HIT))) {
		return;
	}
	TraceResult mark = {};
	mark.room = MARKS_ASKED;
	const BBox line = {};
	const QVec3& end = IsHitAtPoint() ? m_Hit.end : m_vFullEnd;
	gm->pWorld->Trace(&mark, &m_vStart, &end, &line, MARKS_MASK);
	if (mark.allSolid || mark.startSolid || mark.fraction >= 1) {
		return;
	}
	if (m_Shot.flags & ESF_IMPACT_EFFECTS) {
		m_Fx.originator = GetStruckIndex();
		m_Fx.type = m_Shot.hitEffect;
		m_Fx.origin = mark.end;
		m_Fx.auxpos = m_vStart;
		m_Fx.info = MARK_INFO;
		SetNormal(m_Fx, mark.normal);
		m_Fx.flags |= FXF_ORIGIN | FXF_INFO | FXF_AUXPOS | FXF_CLIENT | FXF_EXTRA;
		gm->SendClientFX(m_Fx);
	} else {
		SendPlaneHit(m_Fx, mark.end, mark.normal, 1);
	}
}

// --- The operation

bool CWeapon::TraceShot(CEntity* shooter, const QVec3& start, const QVec3& direction, const TShotValues& shot, QVec3* hitPoint,
                        CEntity* alsoIgnored, const TCameraKickInfo* kick) {
	return shooter && ShotSegment(*shooter, start, direction, shot, alsoIgnored, kick).Run(hitPoint);
}
