// How a creature's body is driven in each move mode.
//
// Once in a frame the joint gets directions, points and speeds. It moves the body accordingly in all physics steps until
// the next frame. In every mode it also keeps the body upright.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/sys_timer.h"
#include "game/ai/actor/actor.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/creatures/monster.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint_velocity.h"
#include "game/physics/library/world.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_geom.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

// Speeds below count as standing still.
static constexpr f32 STANDS = 0.0001f;

// Library vectors: directions as they are, places in metres.
struct JointVector {
	static JointVector Direction(const QVec3& v) { return {{v.x, v.y, v.z, 0}}; }
	static JointVector Place(const QVec3& v) { return Direction(ToPhysic(v)); }

	dVector4 values;
};

static void SetJointTargets(dxJoint* joint, const QVec3& direction1, f32 speed1, const QVec3& direction2, f32 speed2) {
	dJointSetVelocityTargets(joint, JointVector::Direction(direction1).values, ToPhysic(speed1), JointVector::Direction(direction2).values,
	                         ToPhysic(speed2));
}

static QVec3 Flattened(const QVec3& direction) {
	return Normalized(Horizontal(direction));
}

// --- Choosing a mode

void CMonsterShadow::SetMoveMode(i32 mode) {
	if (m_nMoveMode == MSJM_FREEZE && mode == MSJM_GROUND_MOVING && m_pBody) {
		dBodyUnfreeze(m_pBody);
		dBodyEnable(m_pBody); // there may be no ground
	}
	switch (mode) {
	case MSJM_GROUND_MOVING:
		// Climbers leave the ladder by its own rules.
		if (m_nMoveMode == MSJM_LADDER_MOVING) {
			return;
		}
		[[fallthrough]];
	case MSJM_FREE_MOVING:
	case MSJM_DEAD:
	case MSJM_GIB:
	case MSJM_FREEZE: m_nMoveMode = mode;
	}
}

void CMonsterShadow::SetMoveModeToPoint(i32 mode, const QVec3& point, f32 speed) {
	switch (mode) {
	case MSJM_CREW:
	case MSJM_POSITION:
		m_vTarget = point + m_vOffset;
		m_fTargetSpeed = mode == MSJM_CREW ? -1 : speed;
		break;
	case MSJM_EXACT:
		m_vTarget = point;
		m_fTargetSpeed = speed < 0 ? m_Template.defaultpositionmovespeed : speed;
		break;
	case MSJM_XZFIXING:
		m_vTarget = point;
		m_fTargetSpeed = -1;
		break;
	default: return;
	}
	m_nMoveMode = mode;
}

// The place and rotation of an entity.
static QMatrix4 GetPlace(const CEntity& entity) {
	QMatrix4 place = Matrix4FromMatrix3(AxesFromAngles(entity.angles));
	MatrixSetTranslation(place, entity.origin);
	return place;
}

void CMonsterShadow::SetMoveModeWithEntity(i32 mode, CEntity* other, f32 speed) {
	m_LinkedEntity = {};
	const bool rides = mode == MSJM_PASSENGER || mode == MSJM_AIMINGPASSENGER || mode == MSJM_TURNINGPASSENGER;
	if (!other || (!rides && mode != MSJM_MOVEDBYENTITY)) {
		return;
	}
	m_nMoveMode = mode;
	m_LinkedEntity = TEntityRef(other);
	m_vTarget = other->origin;
	m_fTargetSpeed = rides ? -1 : speed;
	if (rides && m_pEntity) {
		QMatrix4 fromVehicle = GetPlace(*other);
		MatrixInverse(fromVehicle);
		m_mPassenger = MatrixMultiply(GetPlace(*m_pEntity), fromVehicle);
		m_vTarget = m_pEntity->origin;
	}
}

const QEuler* CMonsterShadow::GetPassengerData() const {
	const bool rides = m_nMoveMode == MSJM_PASSENGER || m_nMoveMode == MSJM_AIMINGPASSENGER || m_nMoveMode == MSJM_TURNINGPASSENGER;
	return rides ? &m_PassengerAngles : nullptr;
}

// What is deleted exists for another second, but holds nobody any longer.
CEntity* CMonsterShadow::GetLinkedEntity() {
	CEntity* entity = m_LinkedEntity.Get();
	if (entity && !entity->IsDead()) {
		return entity;
	}
	m_LinkedEntity = {};
	return nullptr;
}

// The entity that the creature follows or rides may have moved.
void CMonsterShadow::RefreshTarget() {
	if (m_nMoveMode != MSJM_MOVEDBYENTITY && !GetPassengerData()) {
		return;
	}
	const CEntity* entity = GetLinkedEntity();
	if (!entity) {
		return;
	}
	if (m_nMoveMode == MSJM_MOVEDBYENTITY) {
		m_vTarget = entity->origin + m_vOffset;
		return;
	}
	const QMatrix4 place = MatrixMultiply(m_mPassenger, GetPlace(*entity));
	m_vTarget = MatrixGetTranslation(place) + m_vOffset;
	m_PassengerAngles = Matrix4ToAngles(place);
}

// --- One frame of each mode

void CMonsterShadow::DriveByMode() {
	static constexpr f32 HARD = 1e-10f; // a softer drive would let the weight of somebody who climbs or flies pull him down
	const bool isOffGround = m_nMoveMode == MSJM_LADDER_MOVING || m_nMoveMode == MSJM_FREE_MOVING;
	dJointSetVelocityERP(m_pJoint, m_Template.jointvelerp);
	dJointSetCommonParam(m_pJoint, dParamCFM, isOffGround ? HARD : m_Template.jointvelcfm);
	switch (m_nMoveMode) {
	case MSJM_GROUND_MOVING:
		KeepOffEdges();
		if (IsDrivenAlongLine()) {
			DriveAlongLine();
		} else {
			DriveOnGround();
		}
		m_bDriveByDirection = false;
		break;
	case MSJM_DEAD: DriveOnGround(); break;
	case MSJM_LADDER_MOVING: DriveOnLadder(); break;
	case MSJM_FREE_MOVING:
		StartJoint(dVelocityAlongVector, m_Template.jointvelfmax);
		dJointSetVelocityTarget(m_pJoint, JointVector::Direction(m_vFreeDir).values, ToPhysic(m_fFreeSpeed));
		break;
	case MSJM_CREW:
	case MSJM_POSITION: DriveToTarget(); break;
	case MSJM_EXACT: DriveExactly(); break;
	case MSJM_XZFIXING:
		StartJoint(dVelocityToPointOnGround, GetPositioningForce());
		dJointSetVelocityERP(m_pJoint, m_Template.jointvelexacterp);
		dJointSetVelocityTarget(m_pJoint, JointVector::Place(m_vTarget).values, -1);
		break;
	case MSJM_GIB:
	case MSJM_FREEZE: dBodyFreeze(m_pBody); break;
	default:
		if (GetLinkedEntity()) {
			DriveToTarget();
		} else {
			dBodyUnfreeze(m_pBody);
			m_nMoveMode = MSJM_GROUND_MOVING;
		}
	}
	m_bHasWay = false;
}

void CMonsterShadow::StartJoint(u32 mode, f32 forceLimit) {
	dBodyUnfreeze(m_pBody);
	dJointSetVelocityActive(m_pJoint, 1);
	dJointSetVelocityMode(m_pJoint, mode);
	dJointSetCommonParam(m_pJoint, dParamFMax, forceLimit);
}

f32 CMonsterShadow::GetPositioningForce() const {
	return m_Template.jointvelfpositioning < 0 ? dInfinite : m_Template.jointvelfpositioning;
}

void CMonsterShadow::DriveToTarget() {
	const bool atOnce = m_fTargetSpeed < 0;
	StartJoint(atOnce ? dVelocityToPoint : dVelocityToPointInSpace, GetPositioningForce());
	dJointSetVelocityTarget(m_pJoint, JointVector::Place(m_vTarget).values, atOnce ? -1 : ToPhysic(m_fTargetSpeed));
}

void CMonsterShadow::DriveExactly() {
	QVec3 target = m_vTarget;
	f32 speed = m_fTargetSpeed;
	if (m_vLiftSpeed != QVec3()) { // the platform below takes its share, or somebody who follows his leader on it would fall behind
		static constexpr f32 SHORTEST_FRAME = 0.001f;
		const f32 time = std::max(g_pSysTimer->df, SHORTEST_FRAME);
		const QVec3 way = target + m_vLiftSpeed * time - GetBodyPosition(); // his place moves on, too
		const QVec3 velocity = Flattened(way) * std::min(speed, std::hypot(way.x, way.z) / time) + m_vLiftSpeed;
		target = GetBodyPosition() + velocity;
		speed = VectorLength(velocity);
	}
	StartJoint(dVelocityToPointAtSpeed, m_Template.jointvelfmax);
	dJointSetVelocityTarget(m_pJoint, JointVector::Place(target).values, ToPhysic(speed));
	dJointSetVelocityERP(m_pJoint, m_Template.jointvelexacterp);
	SetJointTargets(m_pJoint, m_vMoveDir, m_fMoveSpeed, m_vSideDir, m_fSideSpeed);
}

// --- On the ground

void CMonsterShadow::SetWay(const QVec3& from, const QVec3& to) {
	m_bHasWay = true;
	m_vWayStart = from;
	m_vWayEnd = to;
}

// Not in a scene, and not on somebody's shoulders. Who is hit runs on for a moment before he shows his pain.
static bool WalksByHimself(CActor& actor) {
	const bool isPosed = actor.m_iForcedAnimIndexLo == i32(actor.channels[0].animation);
	return actor.GetMaster() && !actor.IsScriptDriven() && !isPosed && !(actor.m_dwState & ESB_DYING) && actor.m_nJumpState == AJS_NONE;
}

// Also that of bridges and lifts, but nobody walks on people.
static f32 FindGround(const QVec3& from) {
	static constexpr QVec3 DEPTH = {0, 10000, 0};
	static constexpr BBox THIN = {{-5, -5, -5}, {5, 5, 5}};
	const QVec3 to = from - DEPTH;
	TraceResult ground{};
	TraceRequest request{&ground, &from, &to, &THIN, GROUND_MASK};
	request.filter.typeMask = ~u32(ET_ACTOR | ET_PLAYER);
	SweepTraceOverlap(request);
	return ground.end.y;
}

static constexpr f32 EDGE = 400;

// Whether the ground lies deeper there than a step goes down.
static bool IsEdge(const QVec3& feet, const QVec3& way) {
	return FindGround(feet + KNEE + way) < feet.y - EDGE;
}

// The nearest one, at the height of the given place.
QVec3 CMonsterShadow::FindPlaceOnWay(const QVec3& place) const {
	const QVec3 &start = m_vWayStart, way = Horizontal(m_vWayEnd - start);
	const QVec3 onWay = start + way * std::clamp(Dot(place - start, way) / std::max(VectorLengthSquared(way), 1.0f), 0.0f, 1.0f);
	return {onWay.x, place.y, onWay.z};
}

// Whether a soldier's next step leads down an edge that his way doesn't. His legs turn slowly, and run on for a moment when he stops.
bool CMonsterShadow::StepsOffItsWay(const QVec3& velocity) const {
	static constexpr f32 SLOW = 100, STOPS = 100, CHINK = 700; // beside a boat
	static constexpr QVec3 DOWN = {0, KNEE.y + EDGE, 0};
	const bool walks = m_pEntity->m_dwType == ET_ACTOR && WalksByHimself(static_cast<CActor&>(*m_pEntity)) && !StandsOnCreature();
	if (!walks || (m_dwContacts & SHC_AIRBORNE) || VectorLength(velocity) < SLOW) {
		return false;
	}
	const QVec3 knee = GetBodyPosition() - m_vOffset + KNEE, ahead = Normalized(velocity);
	const QVec3 next = knee + velocity * g_pSysTimer->df + ahead * STOPS;
	if (NavTrace(next, next - DOWN, {}, GROUND_MASK).fraction < 1) {
		return false;
	}
	const f32 floor = knee.y - DOWN.y, ground = FindGround(next);
	if (ground > floor || FindGround(knee + ahead * CHINK) > floor) {
		return false;
	}
	if (!m_bHasWay) {
		return true;
	}
	return FindGround(FindPlaceOnWay(next)) > ground + EDGE;
}

// There he goes back to his way instead, or away from the edge if his way back leads along it, or else stops.
void CMonsterShadow::KeepOffEdges() {
	const f32 speed = std::hypot(m_fMoveSpeed, m_fSideSpeed);
	const QVec3 velocity = IsDrivenAlongLine() ? m_vDriveDir * speed : m_vMoveDir * m_fMoveSpeed + m_vSideDir * m_fSideSpeed;
	if (!StepsOffItsWay(velocity)) {
		return;
	}
	m_bDriveByDirection = false;
	m_fMoveSpeed = m_fSideSpeed = 0;
	const QVec3 here = GetBodyPosition(), toWay = m_bHasWay ? Flattened(FindPlaceOnWay(here) - here) : QVec3{};
	for (const QVec3& back : {toWay, -Flattened(velocity)}) {
		if (toWay != QVec3{} && !StepsOffItsWay(back * speed)) {
			m_vMoveDir = back;
			m_vSideDir = {-back.z, 0, back.x};
			m_fMoveSpeed = speed;
			return;
		}
	}
}

// Others push nobody over an edge: he slides along it, or stays, and they stand closer together. Who walks down there himself goes on.
void CMonsterShadow::StayOnEdge(const CPhysicGeom& contact) {
	static constexpr f32 TREMBLES = 2, STOPS = 250, BODY = 600, SLIDES = 1500;
	const CPhysicBase* other = i32(g_pEM->m_nFrameCounter) - contact.m_nHitFrame <= 1 ? contact.m_pHitOther : nullptr;
	const bool isOnFeet = (m_nMoveMode == MSJM_GROUND_MOVING || m_nMoveMode == MSJM_EXACT) && !(m_dwContacts & SHC_AIRBORNE);
	if (!other || other->m_nKind != POK_CREATURE || !isOnFeet || IsTakingOff() || StandsOnCreature()) {
		return;
	}
	const QVec3 start = ToGame(VectorToGame(m_vLastBodyPos)) + m_vLiftSpeed * g_pSysTimer->df, place = GetBodyPosition();
	const QVec3 wish = Flattened(m_nMoveMode == MSJM_EXACT ? m_vTarget - start : m_vMoveDir * m_fMoveSpeed + m_vSideDir * m_fSideSpeed);
	if (m_pEntity->m_dwType == ET_PLAYER && wish != QVec3{}) {
		return; // he squeezes past somebody
	}
	const auto getOwn = [&](const QVec3& motion) { return wish * std::max(Dot(motion, wish), 0.0f); };
	const QVec3 way = Horizontal(place - start), own = getOwn(way), push = way - own, feet = place - m_vOffset;
	if (VectorLength(push) < TREMBLES || !IsEdge(feet, Normalized(push) * STOPS)) {
		return;
	}
	QVec3 next = start + own;
	for (const QVec3& aside : {QVec3{-push.z, 0, push.x}, QVec3{push.z, 0, -push.x}}) {
		if (!IsEdge(feet, Normalized(aside) * BODY)) {
			next += Normalized(aside) * (SLIDES * g_pSysTimer->df);
			break;
		}
	}
	PlaceBody({next.x, place.y, next.z});
	const QVec3 velocity = VectorToGame(dBodyGetLinearVel(m_pBody)), lift = ToPhysic(m_vLiftSpeed), kept = lift + getOwn(velocity - lift);
	dBodySetLinearVel(m_pBody, kept.x, velocity.y, kept.z);
}

void CMonsterShadow::DriveOnGround() {
	StartJoint(dVelocityTwoDirections, GetGroundForce());
	m_vMoveDir = Flattened(m_vMoveDir);
	m_vSideDir = Flattened(m_vSideDir);
	if (m_fMoveSpeed < 0) {
		m_vMoveDir = -m_vMoveDir;
		m_fMoveSpeed = -m_fMoveSpeed;
	}
	// Physics brakes what is as slow as most platforms, the more the softer it is driven: without this, who stands on one would slide
	// off it within minutes.
	const f32 braked = dBodyIsSlow(m_pBody) ? m_pBody->world->slow_damping * m_Template.jointvelcfm * m_pBody->mass.mass : 0;
	const QVec3 lift = m_vLiftSpeed * (1 + braked);
	if (std::fabs(m_fMoveSpeed) < STANDS && std::fabs(m_fSideSpeed) < STANDS) {
		m_fMoveSpeed = m_fSideSpeed = 0;
		SetJointTargets(m_pJoint, {1, 0, 0}, lift.x, {0, 0, 1}, lift.z);
	} else {
		SetJointTargets(m_pJoint, m_vMoveDir, m_fMoveSpeed + Dot(m_vMoveDir, lift), m_vSideDir, m_fSideSpeed + Dot(m_vSideDir, lift));
	}
	JumpAndRide();
}

void CMonsterShadow::DriveAlongLine() {
	StartJoint(dVelocityAlongLine, GetGroundForce());
	dJointSetVelocityERP(m_pJoint, m_Template.jointvelexacterp);
	dJointSetVelocityDirection(m_pJoint, JointVector::Direction(m_vDriveDir).values, ToPhysic(std::hypot(m_fMoveSpeed, m_fSideSpeed)),
	                           JointVector::Place(m_vDrivePoint).values);
	JumpAndRide();
}

void CMonsterShadow::JumpAndRide() {
	if ((m_dwContacts & SHC_AIRBORNE) && !dBodyIsEnabled(m_pBody)) {
		dBodyEnable(m_pBody);
	}
	if (m_fJump > 0 && (m_dwContacts & SHC_MAY_JUMP) && !(m_dwState & SHS_JUMPING)) {
		dBodyEnable(m_pBody);
		dBodyAddForce(m_pBody, 0, m_Template.jumpforce, 0);
		m_dwState |= SHS_JUMPING | SHS_JUMPED | SHS_FLIES;
		m_nJumpTime = GetGameTime();
		if (m_pGroundBody && dBodyEnable(m_pGroundBody)) {
			dBodyAddForce(m_pGroundBody, 0, -m_Template.jumpforce * m_Template.jumpforceratio, 0);
		}
	}
	if (m_dwContacts & SHC_ON_LIFT) {
		RideLift();
	}
}

// The body rests a little in the lift, so that it goes down with it, and doesn't drift on it, unless physics moves him out of somebody. It
// also follows when the lift jumps up.
void CMonsterShadow::RideLift() {
	static constexpr f32 DEPTH = 5, TOLERANCE = 0.00001f, JUMP = 500;
	const f32 height = ToPhysic(m_vLiftContact.y - DEPTH + m_vOffset.y);
	const dReal* at = dBodyGetPosition(m_pBody);
	if (at[1] - height > ToPhysic(TOLERANCE) || height - at[1] > ToPhysic(JUMP)) {
		dBodySetPosition(m_pBody, at[0], height, at[2]);
	} else if (GetGameTime() > m_nInputUntil && m_vLiftSpeed == QVec3() && !m_pEntity->GetMonster()->IsDelay3Running()) {
		dBodySetPosition(m_pBody, m_vLastBodyPos[0], at[1], m_vLastBodyPos[2]);
	}
}

// --- On a ladder

// On ladders and off them again, as the contacts say.
void CMonsterShadow::UpdateLadderMode() {
	const bool touches = m_dwContacts & SHC_LADDER;
	const bool climbs = m_nMoveMode == MSJM_LADDER_MOVING;
	const bool isAirborne = m_dwContacts & SHC_AIRBORNE;
	if (touches && !climbs && (isAirborne || m_fMoveSpeed > 0)) {
		m_nMoveMode = MSJM_LADDER_MOVING;
		dJointSetVelocityMode(m_pJoint, dVelocityAlongVector);
		m_vLadderFoot = isAirborne ? FindLadderFoot() : m_pEntity->origin;
	} else if (!touches && climbs && (m_fMoveSpeed >= 0 || m_fJump > 0)) {
		LeaveLadder();
	}
}

QVec3 CMonsterShadow::FindLadderFoot() const {
	static constexpr f32 DEPTH = 100000;
	const QVec3& origin = m_pEntity->origin;
	TraceResult result{};
	g_pEM->TraceEx(&result, m_pEntity, origin, origin - QVec3{0, DEPTH, 0}, *m_pEntity->GetLocalBox(), 0, 0, false);
	return result.startSolid || result.fraction >= 1 ? origin : result.end;
}

void CMonsterShadow::LeaveLadder() {
	if (m_nMoveMode == MSJM_LADDER_MOVING) {
		m_nLadderDropTime = GetGameTime();
	}
	m_dwContacts &= ~SHC_LADDER;
	m_nMoveMode = MSJM_GROUND_MOVING;
	m_vMoveDir = Flattened(m_vMoveDir);
	m_vSideDir = Flattened(m_vSideDir);
	dJointSetVelocityMode(m_pJoint, dVelocityTwoDirections);
	dJointResetVelocity(m_pJoint);
	SetJointTargets(m_pJoint, m_vMoveDir, 0, m_vSideDir, 0);
}

void CMonsterShadow::DriveOnLadder() {
	dBodyUnfreeze(m_pBody);
	dJointSetVelocityActive(m_pJoint, 1);
	dJointSetCommonParam(m_pJoint, dParamFMax, m_Template.jointvelfmax);
	if ((m_dwContacts & SHC_LADDER) && m_bLeaveLadder) {
		JumpOffLadder();
	} else if ((m_dwContacts & SHC_AIRBORNE) && (m_dwState & SHS_LADDER_CAUGHT) && !(m_dwState & SHS_LEFT_LADDER)) {
		PullToLadder();
	} else {
		Climb();
	}
}

void CMonsterShadow::JumpOffLadder() {
	m_nMoveMode = MSJM_GROUND_MOVING;
	m_dwContacts &= ~SHC_LADDER;
	const QVec3 force = Normalized(m_pEntity->origin - m_vLadderCentre) * game_physic_player_ladder_jump_force.Float();
	dBodyEnable(m_pBody);
	dBodyAddForce(m_pBody, force.x, force.y, force.z);
	m_dwState |= SHS_LEFT_LADDER | SHS_JUMPING | SHS_JUMPED | SHS_FLIES;
}

void CMonsterShadow::PullToLadder() {
	dBodyEnable(m_pBody);
	dBodySetForce(m_pBody, 0, 0, 0);
	dBodyAddForce(m_pBody, 0, -game_physic_player_ladder_attract_force.Float(), 0);
	dJointSetVelocityMode(m_pJoint, dVelocityAlongVector);
	dJointSetVelocityTarget(m_pJoint, JointVector::Direction(m_vLadderPull).values,
	                        ToPhysic(game_physic_player_ladder_attract_velocity.Float()));
	m_dwState &= ~SHS_LADDER_CAUGHT;
}

// A creature that looks steeply down uses the forward key to climb down. Between the two directions it stays where it is.
static f32 GetClimbDirection(f32 pitch) {
	static constexpr f32 DOWN = -51, UP = -49;
	return pitch > UP ? 1.0f : pitch < DOWN ? -1.0f : 0.0f;
}

void CMonsterShadow::Climb() {
	static constexpr f32 RESTS = 100;
	QVec3 forward;
	m_pEntity->GetForward(forward);
	forward = Normalized(forward);
	const f32 pitch = f32(std::asin(std::clamp(f64(forward.y), -1.0, 1.0)) * DEGREES_PER_RADIAN);
	const f32 direction = m_fMoveSpeed == 0 ? 0 : GetClimbDirection(pitch);
	if (m_fMoveSpeed < 0 && direction < 0 && !(m_dwContacts & SHC_LADDER)) {
		m_fMoveSpeed = 0;
	}
	if (m_fJump != 0) {
		m_fClimbVertical = m_fJump > 0 ? 1.0f : -1.0f;
	} else {
		m_fClimbVertical = m_fMoveSpeed == 0 ? 0 : m_fMoveSpeed < 0 ? -direction : direction;
	}
	const f32 inwards = Dot(forward, m_vLadderDir);
	m_fClimbSide = m_fSideSpeed == 0 ? 0 : m_fSideSpeed > 0 ? -1.0f : 1.0f;
	if (inwards < 0) {
		m_fClimbSide = -m_fClimbSide;
	}
	if (m_pEntity->origin.y - m_vLadderFoot.y < game_physic_player_ladder_downstep.Float() && inwards * m_fMoveSpeed < 0) {
		LeaveLadder();
		return;
	}
	const QVec3 side = {m_vLadderDir.z, 0, -m_vLadderDir.x};
	const QVec3 velocity = QVec3{0, m_fClimbVertical * game_physic_player_ladder_vert_velocity.Float(), 0} +
	                       side * (m_fClimbSide * game_physic_player_ladder_horz_velocity.Float());
	const f32 speed = VectorLength(velocity);
	dJointSetVelocityTarget(m_pJoint, JointVector::Direction(Normalized(velocity)).values, ToPhysic(speed));
	if (speed <= RESTS) {
		dBodyDisable(m_pBody);
	} else {
		m_pEntity->Post(NewEvent(ET_FootStep, EVS_CHANNEL_ONE));
	}
}
