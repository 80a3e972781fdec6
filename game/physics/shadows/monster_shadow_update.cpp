// Updates a creature's shadow once in a frame, after all entities have run and before the physics steps.
#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/skip_bits.h"
#include "game/ai/actor/actor.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/units.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

void CMonsterShadow::OnMove(CEntity* entity, const QVec3& origin, const QVec3& velocity) {
	PhysicQueueGeomSync(static_cast<CPhysicGeom&>(*entity->GetContactObject()), entity);
}

void CMonsterShadow::Update(CEntity* entity, CPhysicGeom* contact) {
	if (!m_pEntity) {
		return;
	}
	// Also for who has died of the landing, or whom a scene hides just then: it would hurt him again in each frame.
	m_dwState &= ~(SHS_JUMPED | SHS_HARD_LANDING);
	if (game_physic_shadow_update) {
		CopyTemplate();
	}
	if (!(m_dwState & SHS_PHYSIC)) {
		LeaveSpace(contact);
		return;
	}
	if (m_pEntity->dwFlags & EF_HIDDEN) {
		dBodyDisable(m_pBody);
		dGeomSetCollideBits(m_pGeom, ECLB_GEOM_STATIC); // a lift takes it along, but nobody runs against it
		return;
	}
	if (m_nMoveMode == MSJM_LADDER_MOVING) {
		m_dwState &= ~SHS_DUCK_REQUEST;
	}
	SmoothShift();
	RefreshTarget();
	SlowPushedOut(*contact);
	HoldToGround();
	StayOnEdge(*contact);
	Report();
	if (m_bBodyActorFlag) {
		dBodySetActorFlag(m_pBody);
	} else {
		dBodyClearActorFlag(m_pBody);
	}
	if (m_pEntity->m_dwType == ET_ACTOR) {
		UpdateActorFilter();
	} else if (m_pEntity->m_dwType == ET_PLAYER) {
		UpdatePlayerFilter();
	}
	if (m_dwState & SHS_COLLIDES) {
		dGeomEnable(m_pGeom);
	} else {
		dGeomDisable(m_pGeom);
	}
	if (dBodyIsEnabled(m_pBody)) {
		TrackGround();
	}
	if (game_physic_debug_disable_shadow) {
		dBodyDisable(m_pBody);
		return;
	}
	if (game_physic_shadow_update) {
		UpdateCapsule(true);
	}
	UpdateSleep();
	UpdateCrouch();
	UpdateContacts();
	JudgeLanding();
	if (m_nMoveMode == MSJM_GROUND_MOVING || m_nMoveMode == MSJM_LADDER_MOVING) {
		UpdateLadderMode();
		PushFromShield();
	}
	DriveByMode();
	Close();
}

void CMonsterShadow::LeaveSpace(CPhysicGeom* contact) {
	if (!contact->m_pGeom) {
		return;
	}
	if (dxSpace* space = dGeomGetSpace(contact->m_pGeom)) {
		dSpaceRemove(space, contact->m_pGeom);
	}
	dGeomDisable(m_pGeom);
	contact->m_pGeom = nullptr;
}

// A creature that was placed inside something solid, for example when it leaves the seat of a car, is pushed out within a
// frame or two. Without this it would keep that speed, and fly many metres to its death.
void CMonsterShadow::SlowPushedOut(const CPhysicGeom& contact) {
	static constexpr f32 INSIDE = 0.15f; // metres; nobody gets as deep on his own feet
	static constexpr f32 FASTEST = 2;    // metres a second
	const QVec3 velocity = VectorToGame(dBodyGetLinearVel(m_pBody));
	const f32 speed = VectorLength(velocity);
	if (contact.m_fHitStrength > INSIDE && i32(g_pEM->m_nFrameCounter) - contact.m_nHitFrame <= 1 && speed > FASTEST) {
		const QVec3 slow = velocity * (FASTEST / speed);
		dBodySetLinearVel(m_pBody, slow.x, slow.y, slow.z);
	}
}

// A runner whose round body meets an edge, for example that of a crate, is turned upwards and would fly on behind it. So without a
// jump a soldier rises only with the ground under him.
void CMonsterShadow::HoldToGround() {
	if (m_pEntity->m_dwType != ET_ACTOR || (m_nMoveMode != MSJM_EXACT && m_nMoveMode != MSJM_GROUND_MOVING)) {
		return;
	}
	const dReal* velocity = dBodyGetLinearVel(m_pBody);
	if (IsTouchingGround()) {
		if (velocity[1] <= 0) {
			m_dwState &= ~SHS_FLIES;
		}
	} else if (velocity[1] > 0 && !(m_dwState & SHS_FLIES)) {
		dBodySetLinearVel(m_pBody, velocity[0], 0, velocity[2]);
	}
}

// Whether it touched the ground in the last steps of physics, which are as old as the frame is long.
bool CMonsterShadow::IsTouchingGround() const {
	static constexpr u32 JUST = 30; // milliseconds
	return GetGameTime() - TMoment::FromClock(u32(dGeomGetGroundState(m_pGeom))) <= std::max(JUST, g_pSysTimer->dt);
}

// --- Reporting where the creature is

bool CMonsterShadow::HasTarget() const {
	return (m_nMoveMode >= MSJM_MOVEDBYENTITY && m_nMoveMode <= MSJM_XZFIXING) || m_nMoveMode >= MSJM_AIMINGPASSENGER;
}

void CMonsterShadow::FetchMove() {
	RefreshTarget();
	if (IsPlacedAtOnce()) {
		m_vOrigin = m_vTarget - m_vOffset;
	}
	if (m_nMoveMode == MSJM_GROUND_MOVING && (m_dwContacts & SHC_ON_LIFT)) {
		if (const CEntity* lift = m_nGroundEntity.Get()) {
			m_vOrigin.y = lift->origin.y + m_fLiftHeight;
		}
	}
}

void CMonsterShadow::SmoothShift() {
	static constexpr f32 LEAST_TIME = 0.0001f;
	const f32 step = m_Template.updatepositionshiftspeed * std::max(g_pSysTimer->df, LEAST_TIME);
	const QVec3 way = m_vShiftTarget - m_vShift;
	const f32 distance = VectorLength(way);
	m_vShift = distance <= step ? m_vShiftTarget : m_vShift + way * (step / distance);
}

void CMonsterShadow::Report() {
	m_vOrigin = (IsPlacedAtOnce() ? m_vTarget : GetBodyPosition()) - m_vOffset;
	// The contacts are still those of the frame before.
	if (m_nMoveMode == MSJM_GROUND_MOVING && (m_dwContacts & SHC_ON_LIFT)) {
		m_vOrigin.y = m_vLiftContact.y;
	}
	m_vOrigin += m_vShift;
	m_vVelocity = ToGame(VectorToGame(dBodyGetLinearVel(m_pBody)));
}

// --- Actors

u32 CMonsterShadow::GetYieldedMask() const {
	if (m_dwState & SHS_SQUEEZES) {
		return ECLB_GEOM_PHYSIC;
	}
	if (!(m_dwState & SHS_YIELDS)) {
		return 0;
	}
	// Who stands keeps crates out that are pushed against him.
	const bool isOnFirmGround = IsTouchingGround() && !(m_dwContacts & SHC_ON_PHYSIC);
	return isOnFirmGround && m_pEntity->GetMonster()->IsMoving() ? ECLB_GEOM_PLAYER | ECLB_GEOM_PHYSIC : ECLB_GEOM_PLAYER;
}

void CMonsterShadow::UpdateActorFilter() {
	CActor& actor = *static_cast<CActor*>(m_pEntity);
	const u32 mask = m_dwCollideMask & ~GetYieldedMask();
	if (actor.IsDelay2Running()) {
		dGeomSetCategoryBits(m_pGeom, ECLB_GEOM_ACTOR);
		dGeomSetCollideBits(m_pGeom, m_dwCollideMask & (ECLB_GEOM_STATIC | ECLB_GEOM_TECHNIC));
	} else if (actor.IsDelay3Running()) {
		dGeomSetCategoryBits(m_pGeom, ECLB_GEOM_HARDACTOR);
		dGeomSetCollideBits(m_pGeom, mask | ECLB_GEOM_ACTOR);
	} else {
		dGeomSetCategoryBits(m_pGeom, ECLB_GEOM_ACTOR);
		dGeomSetCollideBits(m_pGeom, mask);
	}
	const bool isEnlarged = actor.m_dwActorControl & AICS_HOLDSHADOW;
	if (bool(m_dwState & SHS_ENLARGED) != isEnlarged) {
		m_dwState ^= SHS_ENLARGED;
		ReshapeCapsule();
	}
}

// --- Players

// Who only watches can't be seen, so he stops at walls but neither pushes nor blocks anybody.
void CMonsterShadow::UpdatePlayerFilter() {
	const bool isWatching = !static_cast<CPlayer*>(m_pEntity)->m_nSpectatorTarget.IsEmpty();
	dGeomSetCollideBits(m_pGeom, isWatching ? u32(ECLB_GEOM_STATIC) : m_dwCollideMask);
}

// --- The ground, as physics has felt it

void CMonsterShadow::TrackGround() {
	static constexpr i32 NOTHING = -1;
	const TMoment now = GetGameTime();
	const i32 ground = dGeomGetGroundId(m_pGeom);
	m_nGroundTime = TMoment::FromClock(u32(dGeomGetGroundState(m_pGeom)));
	if (ground != NOTHING && (IsTouchingGround() || now - m_nGroundTime < m_Template.groundtimeout)) {
		if (!(m_dwState & SHS_GROUND_RECENT)) {
			m_nGroundStartTime = now;
		}
		m_nGroundId = ground;
		m_dwState |= SHS_GROUND_RECENT;
		m_vLastGroundOrigin = m_vOrigin;
	} else {
		m_nGroundId = NOTHING;
		m_nGroundStartTime = {};
		m_dwState &= ~SHS_GROUND_RECENT;
		TestFallDistance();
	}
	if (m_nMoveMode != MSJM_GROUND_MOVING) {
		m_vLastGroundOrigin = m_vOrigin;
	}
}

// A player who falls out of the level has lost.
void CMonsterShadow::TestFallDistance() const {
	static constexpr i32 FAILED = 2, DELAY = 500;
	if (!g_gamemode && m_pEntity->m_dwType == ET_PLAYER && !game_godmode &&
	    m_vLastGroundOrigin.y - m_vOrigin.y > game_cfg_fall_distance_limit.Float()) {
		g_pEM->CompleteMission(FAILED, "Sys_MissionFailed", DELAY, "");
	}
}

// --- Sleep

// Of the object under it, in metres a second; zero for what only trembles.
QVec3 CMonsterShadow::GetGroundSpeed() const {
	static constexpr f32 SLOW = 0.1f;
	const CPhysic* ground = CPhysic::From(PhysicUserDataGetEntity(PhysicIdToUserData(m_nGroundId, true)));
	const QVec3 speed = ground && ground->m_pBody ? VectorToGame(dBodyGetLinearVel(ground->m_pBody)) : QVec3{};
	return VectorLength(speed) > SLOW ? speed : QVec3{};
}

// Whoever is under it may walk on, die or be taken elsewhere at any time.
bool CMonsterShadow::StandsOnCreature() const {
	const CEntity* ground = PhysicUserDataGetEntity(PhysicIdToUserData(m_nGroundId, true));
	return ground && (ground->m_dwType & (ET_ACTOR | ET_PLAYER));
}

void CMonsterShadow::UpdateSleep() {
	const bool mustWake = (m_dwState & SHS_KEEP_AWAKE) || (m_nMoveMode == MSJM_GROUND_MOVING && StandsOnCreature());
	if (mustWake) {
		dBodyEnable(m_pBody);
	}
	const f32 speed = VectorLength(m_pEntity->m_vVelocity);
	const bool wishesNothing = m_fJump == 0 && m_fSideSpeed == 0 && m_fMoveSpeed == 0;
	// Twice, because a landing creature is slow for a moment while it is deepest in the ground, and would stay there.
	const bool isStill = speed < m_fLastSpeed && m_fLastSpeed < m_Template.velocitythreshold && wishesNothing;
	m_fLastSpeed = speed;
	bool sleeps = false;
	switch (m_nMoveMode) {
	case MSJM_GROUND_MOVING:
		// A creature that slides down a bank or turns in the air would otherwise be stopped, and woken again in the same
		// frame. A creature that was moved to another place, or has left the ground, stays awake until it touches the
		// ground. Otherwise it would hang in the air, as it would above something that falls or slides away.
		sleeps =
			isStill && !(m_dwContacts & SHC_AIRBORNE) && m_nGroundTime > m_nPlacedTime && IsTouchingGround() && GetGroundSpeed() == QVec3();
		break;
	case MSJM_LADDER_MOVING: sleeps = isStill; break;
	case MSJM_FREE_MOVING: sleeps = wishesNothing; break;
	case MSJM_DEAD:
	case MSJM_GIB:
	case MSJM_FREEZE: sleeps = true; break;
	default: dBodyEnable(m_pBody);
	}
	if (sleeps && !mustWake) {
		dBodyDisable(m_pBody);
	}
}

// --- Ducking

void CMonsterShadow::UpdateCrouch() {
	const bool ducks = m_dwState & SHS_DUCK_REQUEST;
	if (ducks != bool(m_dwState & SHS_DUCKED) && (ducks || CanStandUp())) {
		ChangeCrouch(ducks);
	}
}

void CMonsterShadow::DuckWhereLow() {
	if (!(m_dwState & SHS_DUCKED) && !CanStandUp()) {
		ChangeCrouch(true);
	}
}

void CMonsterShadow::ChangeCrouch(bool ducks) {
	SetBits(m_dwState, SHS_DUCKED, ducks);
	if (CMonster* monster = m_pEntity->GetMonster()) {
		monster->m_nCrouchChange = ducks ? 1 : -1;
	}
	m_pEntity->DropWorldBox();
	ReshapeCapsule();
}

// The middle of a higher or wider capsule is elsewhere, while the feet stay on the ground.
void CMonsterShadow::ReshapeCapsule() {
	const QVec3 feet = GetBodyPosition() - m_vOffset; // the entity is a frame behind, and he would slide on a train that drives
	UpdateCapsule(false);
	PlaceBody(feet + m_vOffset);
}

bool CMonsterShadow::CanStandUp() const {
	static constexpr f32 STEP = 300, NO_SHIFT = 0.001f;
	if (VectorLengthSquared(m_vShiftTarget) >= NO_SHIFT) {
		return false;
	}
	// Reaches a step above the head of the ducked creature, and at least as high as it will be.
	BBox box = *m_pEntity->GetLocalBox();
	box.min.y += STEP;
	box.max.y = std::max(box.max.y, m_pEntity->localBox.max.y - STEP);
	const QVec3 at = m_vOrigin + QVec3{0, STEP, 0};
	TraceResult result{};
	g_pEM->TraceEx(&result, m_pEntity, at, at, box, 0, 0, false);
	return (!result.startSolid && result.fraction >= 1) || (result.surface & LETS_WALKERS_PASS);
}

// --- Landing

void CMonsterShadow::JudgeLanding() {
	static constexpr u32 DELAY = 50;
	const TMoment now = GetGameTime();
	m_fLandingImpact = 0;
	if (m_dwContacts & SHC_AIRBORNE) {
		if (!(m_dwPrevContacts & SHC_AIRBORNE)) {
			m_nAirStartTime = now;
		}
		m_nLandTime = NEVER;
		return;
	}
	if ((m_dwPrevContacts & SHC_AIRBORNE) && now - m_nAirStartTime > m_Template.fallingtimeout) {
		m_nLandTime = now + DELAY;
	}
	if (now <= m_nLandTime) {
		return;
	}
	m_nLandTime = NEVER;
	const QVec3 change = VectorToGame(m_vAirVelocity) - VectorToGame(dBodyGetLinearVel(m_pBody));
	const f32 impact = ToGame(VectorLength(change));
	if (impact <= m_Template.fallingspeedlimit) {
		return;
	}
	m_dwState |= SHS_HARD_LANDING;
	if (m_nMoveMode <= MSJM_FREE_MOVING || m_nMoveMode == MSJM_EXACT || m_nMoveMode == MSJM_DEAD) {
		m_fLandingImpact = impact;
	}
}

// --- The end of the update

void CMonsterShadow::PushFromShield() {
	static constexpr f32 FASTEST = 5000; // a little more than anybody runs
	const CMonster* player = m_pEntity->m_dwType == ET_PLAYER ? m_pEntity->GetMonster() : nullptr;
	CEntity* owner = player && g_pStatisManager ? g_pStatisManager->GetOwner() : nullptr;
	if (!owner || owner == m_pEntity || (player->m_dwMonsterFlags & MNF_IGNORES_STATIS)) {
		return;
	}
	const f32 radius = g_pStatisManager->m_Parameters.m_fMaxRadius;
	QVec3 centre;
	g_pStatisManager->GetCenter(centre);
	const QVec3 way = BBoxCenter(*m_pEntity->GetWorldBoxCached()) - centre;
	const f32 distance = VectorLength(way), reach = m_Template.statisradiusfix + radius;
	if (distance > reach || distance == 0 || radius <= 0) {
		return;
	}
	// Nothing brakes who has jumped: he must neither get faster than he needs to leave, nor be lifted over walls.
	const f32 leavingSpeed = ToGame(Dot(VectorToGame(dBodyGetLinearVel(m_pBody)), way) / distance);
	if (leavingSpeed >= FASTEST) {
		return;
	}
	const QVec3 force = way / distance * (m_Template.statisforce * (reach - distance) / radius);
	dBodyEnable(m_pBody);
	dBodyAddForce(m_pBody, force.x, 0, force.z);
}

void CMonsterShadow::Close() {
	static constexpr f32 STEERS = 0.001f;
	static constexpr u32 STEERING_TIME = 100;
	if (m_fJump <= 0) {
		m_dwState &= ~SHS_JUMPING;
	}
	if (std::fabs(m_fMoveSpeed) > STEERS || std::fabs(m_fSideSpeed) > STEERS) {
		m_nInputUntil = GetGameTime() + STEERING_TIME;
	}
	m_dwState &= ~(SHS_KEEP_AWAKE | SHS_YIELDS | SHS_SQUEEZES);
	if (CMonster* monster = m_pEntity->GetMonster()) {
		monster->m_dwMonsterFlags &= ~MNF_WAKE_REQUEST;
	}
	m_dwPrevContacts = m_dwContacts;
	m_pPrevGroundBody = m_pGroundBody;
	dCopy4(m_vLastBodyPos, dBodyGetPosition(m_pBody));
}
