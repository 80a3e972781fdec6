// Finds the ground under a creature, and ladders that it can cling to.
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/skip_bits.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_geom.h"
#include "game/physics/world/physic_rotation.h"
#include "game/physics/world/stepper.h"

using namespace physics;

// The material whose steps are heard on a surface that was hit.
static i32 GetSoundSurface(const TraceResult& hit) {
	CPhysicSurfaces* surfaces = g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
	return surfaces ? surfaces->GetSurfaceEffect(hit.surface >> 8) : 0;
}

static QVec3 Flattened(const QVec3& direction) {
	return Normalized(Horizontal(direction));
}

void CMonsterShadow::UpdateContacts() {
	m_dwContacts = 0;
	m_pGroundBody = nullptr;
	m_nGroundEntity = {};
	m_vGroundNormal = {0, 1, 0};
	if (!(m_dwState & SHS_GROUND_RECENT)) {
		TestGroundBelow();
	}
	const TMoment now = GetGameTime();
	if (m_dwState & SHS_GROUND_RECENT) {
		m_dwContacts |= SHC_ON_GROUND;
		m_dwState &= ~(SHS_LADDER_CAUGHT | SHS_LEFT_LADDER);
		if (!IsTakingOff()) {
			m_vLiftSpeed = {}; // who leaves a moving platform keeps its speed until he lands
		}
		// Only half of him may be on it. But who walks may be pushing it.
		if (m_fMoveSpeed == 0 && m_fSideSpeed == 0) {
			RideObject();
		}
		ProbeGround();
		if (now - m_nGroundStartTime > m_Template.jumptimeout && now - m_nJumpTime > m_Template.nextjumptimeout &&
		    !(m_dwState & SHS_DUCKED)) {
			m_dwContacts |= SHC_MAY_JUMP;
		}
	} else {
		m_dwContacts |= SHC_AIRBORNE;
		m_nJumpTime = {};
		if (now - m_nLadderDropTime > m_Template.dropladdertimeout) {
			m_dwContacts |= SHC_WEAK_CONTROL;
		}
		dCopy4(m_vAirVelocity, dBodyGetLinearVel(m_pBody));
	}
	if (m_bCanClimb) {
		ProbeLadders();
	}
}

// --- The ground

namespace {

// A ray from a creature's middle to below its feet.
struct GroundRay {
	GroundRay(CEntity& creature, f32 depth, i32 mask)
		: start(BBoxCenter(*creature.GetWorldBoxCached())), end(creature.origin - QVec3{0, depth, 0}) {
		request.result = &result;
		request.start = &start;
		request.end = &end;
		request.box = &point;
		request.contentMask = mask;
		request.filter.ignored = &creature;
	}
	GroundRay(const GroundRay&) = delete;

	void Move(const QVec3& way, f32 width) {
		start += way;
		end += way;
		point = {{-width, 0, -width}, {width, 0, width}};
	}

	// Against the level and one entity, which may be null.
	void Trace(const CEntity* only) {
		if (only) {
			request.filter.only = only;
			SweepTraceOverlap(request);
		} else {
			ResetTraceResult(result);
			gm->pWorld->Trace(&result, &start, &end, &point, request.contentMask);
		}
	}

	QVec3 start, end;
	BBox point;
	TraceResult result{};
	TraceRequest request;
};

} // namespace

// Physics has felt no ground, but the creature may hover just above it.
void CMonsterShadow::TestGroundBelow() {
	static constexpr f32 DEPTH = 100;
	GroundRay ray(*m_pEntity, DEPTH, 0);
	SweepTraceOverlap(ray.request);
	if (!ray.result.startSolid && ray.result.fraction < 1 && ray.result.normal.y > m_fMaxSlopeCos) {
		m_dwState |= SHS_GROUND_RECENT;
	}
}

bool CMonsterShadow::StandsBeside(const CEntity& lift) const {
	static constexpr f32 DEPTH = 100;
	const bool ridesIt = (m_dwContacts & SHC_ON_LIFT) && m_nLift.Get() == &lift;
	if (ridesIt || m_fMoveSpeed != 0 || m_fSideSpeed != 0) {
		return false;
	}
	GroundRay ray(*m_pEntity, DEPTH, 0);
	SweepTraceOverlap(ray.request);
	return IsTraceHit(ray.result) && ray.result.entity != lift.dwNumber;
}

// The body of a lift, which may belong to a group.
static dxBody* GetLiftBody(CEntity& lift) {
	dxGeom* geom = lift.GetMover() ? static_cast<CPhysicGeom*>(lift.GetContactObject())->m_pGeom : nullptr;
	return geom ? dGeomGetBody(geom) : nullptr;
}

static QVec3 GetSpeed(dxBody* lift) {
	return ToGame(VectorToGame(dBodyGetLinearVel(lift)));
}

f32 CMonsterShadow::GetLiftRise() const {
	CEntity* lift = m_dwContacts & SHC_ON_LIFT ? m_nLift.Get() : nullptr;
	dxBody* body = lift ? GetLiftBody(*lift) : nullptr;
	return body ? GetSpeed(body).y : 0;
}

bool CMonsterShadow::IsUnderWay() const {
	static constexpr f32 ROCKS = 50;
	return VectorLength(m_vLiftSpeed) > ROCKS;
}

// Whoever stands close to the edge of a lift that goes down touches the floor beside it last, and would hang there.
CEntity* CMonsterShadow::FindGroundEntity() const {
	CEntity* touched = PhysicUserDataGetEntity(PhysicIdToUserData(m_nGroundId, true));
	CEntity* lift = m_dwPrevContacts & SHC_ON_LIFT ? m_nLift.Get() : nullptr;
	dxBody* body = lift && !touched && m_fMoveSpeed == 0 && m_fSideSpeed == 0 ? GetLiftBody(*lift) : nullptr;
	const f32 sinks = body ? -GetSpeed(body).y : 0;
	if (sinks <= 0) {
		return touched;
	}
	GroundRay ray(*m_pEntity, m_Template.groundtraceadd + 2 * sinks * g_pSysTimer->df, 0);
	ray.Trace(lift);
	return IsTraceHit(ray.result) ? lift : touched;
}

void CMonsterShadow::ProbeGround() {
	CEntity* ground = FindGroundEntity();
	dxBody* lift = ground && ground->m_dwType == ET_CUSTOM ? GetLiftBody(*ground) : nullptr;
	// Who has just landed on a lift that goes down is still above it, and a fast train is already ahead of where he was, even as it starts.
	const QVec3 step = lift ? GetSpeed(lift) * g_pSysTimer->df : QVec3{};
	const bool hasRidden = lift && (m_dwPrevContacts & SHC_ON_LIFT) && m_nLift == ground->GetRef();
	const QVec3 moves = step + (hasRidden ? ground->origin - m_vLiftOrigin : step);
	GroundRay ray(*m_pEntity, m_Template.groundtraceadd + std::max(-moves.y, 0.0f), 0);
	ray.Trace(ground);
	if (!IsTraceHit(ray.result) && lift) {
		// Somebody may have pushed him half over its edge. But who only touches it from a quay stays there.
		static constexpr f32 BESIDE = 60;
		ray.Move(Horizontal(moves), BESIDE);
		ray.Trace(ground);
	}
	const TraceResult& hit = ray.result;
	if (IsTraceHit(hit)) {
		m_nGroundEntity = TEntityRef::At(hit.entity);
		m_vGroundNormal = hit.startSolid ? QVec3{0, 1, 0} : hit.normal;
		if (ground && hit.entity != NO_ENTITY) {
			StandOn(*ground, hit);
		}
	}
	GroundRay sound(*m_pEntity, m_Template.groundtraceadd, LETS_SHOTS_PASS); // nothing sounds like a grate or net
	sound.Trace(ground);
	m_nSurface = IsTraceHit(sound.result) ? GetSoundSurface(sound.result) : i32(SURFACE_BETON);
}

bool CMonsterShadow::IsTakingOff() const {
	return GetGameTime() - m_nJumpTime < m_Template.groundtimeout + i64(g_pSysTimer->dt);
}

// What a crane carries, or a crate on a moving platform, takes him along.
void CMonsterShadow::RideObject() {
	if (!IsTakingOff()) {
		const QVec3 speed = GetGroundSpeed();
		m_vLiftSpeed = ToGame(Horizontal(speed));
	}
}

void CMonsterShadow::StandOn(CEntity& ground, const TraceResult& hit) {
	if (ground.m_dwType & ET_ODEPHYSIC) {
		m_dwContacts |= SHC_ON_PHYSIC;
		m_pGroundBody = static_cast<CPhysic&>(ground).m_pBody;
		RideObject();
		return;
	}
	CPhysicShadow* shadow = ground.m_dwType == ET_CUSTOM ? ground.GetMover() : nullptr;
	if (shadow && !hit.startSolid && !(m_dwState & SHS_JUMPING) && !IsTakingOff() && shadow->IsLift()) {
		m_dwContacts |= SHC_ON_LIFT;
		m_vLiftContact = hit.end;
		m_fLiftHeight = hit.end.y - ground.origin.y;
		RideAlong(ground);
	}
}

// How fast a turntable or a swing bridge moves where the creature stands. On its way in a frame it also gets a little inwards.
QVec3 CMonsterShadow::GetTurningSpeed(CEntity& lift, f32 time) const {
	static constexpr f32 SLOWEST = 0.01f; // radians a second
	dxBody* body = GetLiftBody(lift);
	const f32 turn = body ? dBodyGetAngularVel(body)[1] : 0;
	const QVec3 way = GetBodyPosition() - lift.origin;
	return std::fabs(turn) > SLOWEST ? QVec3{way.z, 0, -way.x} * turn - Horizontal(way) * (turn * turn * time / 2) : QVec3{};
}

// Finds out how fast the lift moves, which it may also do at once, as its animation begins anew.
void CMonsterShadow::RideAlong(CEntity& lift) {
	static constexpr f32 FASTEST = 30000, SHORTEST_FRAME = 0.001f, STANDS = 10;
	// After a longer frame physics still has only this time for the way.
	const f32 longest = f32(game_physic_limit_frame_delta.Int()) * 0.001f;
	const f32 time = std::max(std::min(g_pSysTimer->df, longest), SHORTEST_FRAME);
	const QVec3 speed = (lift.origin - m_vLiftOrigin) / time;
	if ((m_dwPrevContacts & SHC_ON_LIFT) && m_nLift == lift.GetRef() && VectorLength(speed) < FASTEST) {
		m_vLiftSpeed = Horizontal(speed) + GetTurningSpeed(lift, time);
		// Without this the creature would fly on when a fast lift stops.
		const dReal* velocity = dBodyGetLinearVel(m_pBody);
		// A train that starts at full speed would leave behind who stands close to its rear end.
		dxBody* body = GetLiftBody(lift);
		const QVec3 start = body && VectorLength(GetSpeed(body)) < STANDS ? ToPhysic(speed) : QVec3{};
		dBodySetLinearVel(m_pBody, velocity[0] + start.x, std::min(velocity[1], ToPhysic(speed.y)), velocity[2] + start.z);
	} else if (dxBody* body = GetLiftBody(lift)) {
		m_vLiftSpeed = GetSpeed(body); // who lands on it isn't stopped first
		m_vLiftSpeed.y = 0;
	}
	m_nLift = lift.GetRef();
	m_vLiftOrigin = lift.origin;
}

// --- Ladders

// Moves a body along a way on which only ladders stop it.
static TraceResult TraceLadders(const QVec3& start, const QVec3& end, const BBox& body) {
	TraceResult result{};
	TraceRequest request{&result, &start, &end, &body};
	SweepLadders(request);
	return result;
}

// Horizontal; the zero vector for a creature that looks straight up or down.
QVec3 CMonsterShadow::GetFacing() const {
	static constexpr f32 STEEP = 0.95f;
	const QVec3 forward = AngleForward(m_pEntity->angles);
	return std::fabs(forward.y) >= STEEP ? QVec3{} : Flattened(forward);
}

void CMonsterShadow::ProbeLadders() {
	const QVec3 facing = GetFacing();
	i32 surface = m_nSurface;
	if (FaceLadder(facing, surface) && !(m_dwState & SHS_LEFT_LADDER)) {
		m_dwState &= ~SHS_LADDER_CAUGHT;
	} else if ((m_dwContacts & SHC_AIRBORNE) && m_pEntity->m_vVelocity.y < 0 && !(m_dwState & SHS_LEFT_LADDER) &&
	           CatchLadder(facing, surface)) {
		m_dwState |= SHS_LADDER_CAUGHT;
	} else {
		return;
	}
	m_nSurface = surface;
	m_vLiftSpeed = {};
	m_dwContacts |= SHC_LADDER;
}

// Whether a ladder stands right before the creature.
bool CMonsterShadow::FaceLadder(const QVec3& facing, i32& surface) {
	static constexpr f32 BEHIND = 100, BELOW = 200, UPRIGHT = 0.1f;
	const bool isOnLadder = m_dwPrevContacts & SHC_LADDER;
	const QVec3 way = isOnLadder ? m_vLadderDir : facing;
	const QVec3 start = m_pEntity->origin - way * BEHIND;
	const QVec3 end = m_pEntity->origin + way * game_physic_player_ladder_trace_dist.Float();
	BBox body = *m_pEntity->GetLocalBox();
	body.min.y -= BELOW;
	const TraceResult hit = TraceLadders(start, end, body);
	if (hit.startSolid) {
		return isOnLadder;
	}
	surface = GetSoundSurface(hit);
	CEntity* ladder = hit.fraction < 1 ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	if (!ladder) {
		return false;
	}
	const BBox& box = *ladder->GetWorldBoxCached();
	if (!(m_dwContacts & SHC_AIRBORNE) && box.max.y - start.y < game_physic_player_ladder_upstep.Float()) {
		return false;
	}
	if (!isOnLadder && std::fabs(hit.normal.y) < UPRIGHT) {
		m_vLadderCentre = BBoxCenter(box);
		m_vLadderDir = m_vLadderPull = Flattened(-hit.normal);
	}
	return Dot(way, m_vLadderDir) > game_physic_player_ladder_aperture.Float();
}

// Whether a ladder is near enough for a creature that falls.
bool CMonsterShadow::CatchLadder(const QVec3& facing, i32& surface) {
	const f32 reach = game_physic_player_ladder_bbox_correction_xz.Float();
	const bool wasOnLadder = m_dwPrevContacts & SHC_LADDER;
	const QVec3& at = m_pEntity->origin;
	BBox body = *m_pEntity->GetLocalBox();
	body.min -= QVec3{reach, 0, reach};
	body.max += QVec3{reach, 0, reach};
	const TraceResult hit = TraceLadders(at, at, body);
	if (!hit.startSolid) {
		surface = GetSoundSurface(hit);
	}
	CEntity* ladder = IsTraceHit(hit) ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	if (!ladder) {
		return false;
	}
	return wasOnLadder ? Dot(facing, m_vLadderPull) >= game_physic_player_ladder_aperture.Float() : LearnLadderInAir(*ladder, facing);
}

bool CMonsterShadow::LearnLadderInAir(CEntity& ladder, const QVec3& facing) {
	static constexpr f32 BEHIND = 200, BEYOND = 50;
	const QVec3& at = m_pEntity->origin;
	m_vLadderCentre = BBoxCenter(*ladder.GetWorldBoxCached());
	const QVec3 way = Horizontal(m_vLadderCentre - at);
	const QVec3 direction = Normalized(way);
	const TraceResult hit = TraceLadders(at - direction * BEHIND, at + direction * (VectorLength(way) + BEYOND), *m_pEntity->GetLocalBox());
	if (hit.startSolid || hit.entity != ladder.dwNumber) {
		return false;
	}
	m_vLadderPull = Flattened(-hit.normal);
	if (Dot(facing, m_vLadderPull) < game_physic_player_ladder_aperture.Float()) {
		return false;
	}
	m_vLadderDir = m_vLadderPull;
	return true;
}
