// Where an actor looks, aims and walks.
//
// The legs, the body above them and the weapon's pitch turn to their targets, one after the other. Behaviours set the
// targets. The body can turn beyond the legs up to TopRotateLimit; for anything farther it has to wait for the legs.
#include "engine/math/angles.h"
#include "engine/math/quaternion.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/core/ai_cvars.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"

// --- Commands and questions

void CActor::SetEuler(const QEuler& euler) {
	const f32 yaw = WrapDegrees(euler.heading);
	angles = {0, euler.heading, 0};
	m_LegsYaw.target = m_LegsYaw.current = m_BodyYaw.target = m_BodyYaw.current = yaw;
	m_AimPitch.target = m_AimPitch.current = 0;
}

f32 CActor::AIR_YawToEnemy() {
	if (!(m_dwFrameCache & AFC_ENEMY_YAW)) {
		m_fYawToEnemy = AIR_YawToPoint(AIR_LastEnemyPos());
		m_dwFrameCache |= AFC_ENEMY_YAW;
	}
	return m_fYawToEnemy;
}

// At a wall the actor is seen from behind, so the pitch is reversed.
void CActor::AIC_AimAtLastEnemyPos() {
	QVec3 offset;
	GetCenterOffset(offset);
	const f32 pitch = VectorPitch(AIR_LastEnemyPos() + offset - GetEyePosition());
	m_AimPitch.target = WrapDegrees(IsAtWall() ? -pitch : pitch);
}

f32 CActor::AIR_FacingCosine(CEntity* entity) {
	if (!entity) {
		return 0;
	}
	QVec3 forward;
	entity->GetForward(forward);
	return CosineBetween(forward, origin - entity->origin);
}

// How far the body can turn beyond the legs. It is more for a walking actor who sees an enemy.
f32 CActor::GetTopLimit(bool useSecond) {
	static constexpr f32 LEAST_IN_FIGHT = 45;
	const f32 first = m_dwMonsterFlags & MNF_DUCKED ? m_fTopRotateLimit3 : m_fTopRotateLimit[0];
	const f32 limit = useSecond ? m_fTopRotateLimit[1] : first;
	return AIR_LastEnemyTrue() && (m_dwActorControl & AICS_MOVE) ? std::max(limit, LEAST_IN_FIGHT) : limit;
}

bool CActor::IsYawOutsideTopLimit(f32 yaw, bool useTarget, bool useSecondLimit) {
	const f32 offset = yaw - (useTarget ? m_LegsYaw.target : m_LegsYaw.current);
	const f32 limit = GetTopLimit(useSecondLimit);
	return (offset > limit && offset < 360 - limit) || (offset > limit - 360 && offset < -limit);
}

bool CActor::CanTurnToEnemy() {
	const f32 yaw = AIR_YawToEnemy();
	return !IsYawOutsideTopLimit(yaw, false, false) && !IsYawOutsideTopLimit(yaw, true, false);
}

// --- Turning, once a frame

// A running actor turns more slowly, and a standing one faster.
f32 CActor::GetTurnFactor() {
	if (!AIR_IsMoved()) {
		return 1.5f;
	}
	switch (m_nMoveType) {
	case EMT_MOVE_RUN:
	case EMT_MOVE_EXACTRUN:
	case EMT_MOVE_RUNWARY: return 0.8f;
	case EMT_MOVE_MELEE: return IsEnemyPlayer() ? 0.5f : 0.2f;
	case EMT_MOVE_RUSH:
	case EMT_MOVE_RUSHNOHACK: return 0.5f;
	case EMT_MOVE_RERUN: return 1.1f;
	default: return 1;
	}
}

// Limits a pitch to that many degrees up and down. Angles below the horizon count down from 360.
static f32 LimitPitch(f32 pitch, f32 up, f32 down) {
	if (pitch < 180) {
		return std::min(pitch, up);
	}
	return pitch < 360 - down ? WrapDegrees(360 - down) : pitch;
}

void CActor::LimitAimPitch() {
	static constexpr f32 STRAIGHT_UP = 90;
	const f32 up = std::clamp(m_fYawRotateLimit[0], 0.0f, STRAIGHT_UP), down = std::clamp(m_fYawRotateLimit[1], 0.0f, STRAIGHT_UP);
	m_AimPitch.target = LimitPitch(m_AimPitch.target, up, down);
	m_AimPitch.current = LimitPitch(m_AimPitch.current, up, down);
}

// The angles of the seat that turns the actor. Null for an actor who walks or turns by himself.
const QEuler* CActor::GetSeat() const {
	return m_pShadow && m_pShadow->m_nMoveMode != MSJM_TURNINGPASSENGER ? m_pShadow->GetPassengerData() : nullptr;
}

void CActor::UpdateTurns(f32 time) {
	static constexpr f32 AFTER_LEGS = 90;
	if (const QEuler* seat = GetSeat()) {
		m_LegsYaw.current = m_LegsYaw.target = WrapDegrees(seat->heading);
	}
	const bool isHeld = g_fAITime < m_fTurnFreezeTime || (m_dwActorControl & AICS_PAIN);
	if (isHeld || (m_dwActorControl & AICS_RELOADING)) {
		m_AimPitch.target = 0;
		m_BodyYaw.target = m_LegsYaw.current;
	}
	if (isHeld) {
		m_BodyYaw.Step(time, 1);
		m_AimPitch.Step(time, 1);
		return;
	}
	m_nTurnPhase = m_LegsYaw.Step(time, GetTurnFactor());
	LimitAimPitch();
	m_AimPitch.Step(time, 1);
	// A body that must wait for the legs goes round on the same side as they do.
	if (m_nTurnPhase != ETD_NONE && IsYawOutsideTopLimit(m_BodyYaw.target, false, false)) {
		m_BodyYaw.velocity = m_nTurnPhase == ETD_UP ? AFTER_LEGS : -AFTER_LEGS;
		m_BodyYaw.Step(time, 1);
		m_BodyYaw.velocity = 0;
	} else {
		m_BodyYaw.Step(time, 1);
	}
	m_BodyYaw.ClampAround(m_LegsYaw.current, GetTopLimit(false));
}

// --- What others see of it

// When the seat turns over, the actor falls off and dies.
void CActor::TestSeat(const QEuler& seat) {
	const bool turnsItself = m_pShadow->m_nMoveMode == MSJM_TURNINGPASSENGER;
	const f32 limit = (turnsItself ? ai_inclinelimit_turning_passenger : ai_inclinelimit_default).Float();
	if (AngleUpVector(seat).y < std::cos(limit * RADIANS_PER_DEGREE) && !(m_dwState & ESB_DYING)) {
		Post(NewDamage(NO_ENTITY, NO_ENTITY, -1, MOD_FORCED_DEATH));
	}
}

void CActor::UpdateOrientation() {
	static constexpr i32 CHEST = 0; // bone controller
	angles = {0, m_LegsYaw.current, 0};
	QEuler aim = {m_AimPitch.current, m_BodyYaw.current, 0};
	if (const QEuler* seat = m_pShadow ? m_pShadow->GetPassengerData() : nullptr) {
		TestSeat(*seat);
		if (m_pShadow->m_nMoveMode != MSJM_TURNINGPASSENGER) {
			angles = *seat;
			if (m_pShadow->m_nMoveMode != MSJM_AIMINGPASSENGER) {
				aim = *seat;
			}
		}
	}
	if (CWeapon* weapon = GetCurrentWeapon()) {
		aim.heading += weapon->GetYawCorrection();
	}
	m_vForward = AngleForward(aim);
	const QEuler beyondLegs = {WrapDegreesSigned(aim.elevation - angles.elevation), WrapDegreesSigned(aim.heading - angles.heading),
	                           WrapDegreesSigned(aim.roll - angles.roll)};
	SetControllerAngles(CHEST, beyondLegs.elevation, beyondLegs.heading, beyondLegs.roll); // the arms and the weapon go with it
	const QQuaternion turn = AnglesToQuaternion(beyondLegs);
	m_qOrientation[0] = turn.x;
	m_qOrientation[1] = turn.y;
	m_qOrientation[2] = turn.z;
	m_qOrientation[3] = turn.w;
}
