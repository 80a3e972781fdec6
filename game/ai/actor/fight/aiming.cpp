// How an actor points its weapon, and how well it is aimed.
#include "engine/math/angles.h"
#include "engine/math/matrix.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/entities/manager/entity_manager.h"

// --- The enemy

CEntity* CActor::AIR_GetEnemyPtr() {
	CEntity* entity = g_pEM->GetEntity(m_nEnemyIndex, m_nEnemyUID);
	return entity ? entity->GetMonster() : nullptr;
}

bool CActor::IsEnemyPlayer() {
	const CEntity* enemy = AIR_GetEnemyPtr();
	return enemy && enemy->m_dwType == ET_PLAYER;
}

// How fast the two approach each other: the part of each one's speed that leads towards the other.
f32 CActor::GetEnemyApproachFactor(bool useOwnMotion) {
	static constexpr f32 MOVES = 0.00001f, SURPRISE = 1.5f;
	const bool standsToFire = m_dwActorSettings & AIAP_FULLBODYATTACK;
	const QVec3 toEnemy = Normalized(AIR_LastEnemyPos() - origin);
	f32 own = 0, enemy = 0;
	if (useOwnMotion && !standsToFire && VectorLength(m_vVelocity) > MOVES) {
		own = CosineBetween(m_vVelocity, toEnemy) * m_flVelocity;
	}
	if (VectorLength(m_EnemyMemory.vVelocity) > MOVES) {
		enemy = CosineBetween(m_EnemyMemory.vVelocity, -toEnemy) * m_EnemyMemory.fSpeed;
	}
	return own + (standsToFire ? enemy * SURPRISE : enemy);
}

// --- The aim

QVec3 CActor::GetEyePosition() {
	if (!(m_dwFrameCache & AFC_EYE_POSITION)) {
		m_vEyePos = CMonster::GetEyePosition();
		m_dwFrameCache |= AFC_EYE_POSITION;
	}
	return m_vEyePos;
}

i32 CActor::GetHitChanceAt(const QVec3& point, f32 radius) {
	const i32 chance = CMonster::GetHitChanceAt(point, radius);
	return m_dwActorState & AISS_AIMPOINTSET ? std::max(chance, CMonster::GetHitChanceAt(m_vAimPoint[0], radius)) : chance;
}

// A near target may be beside the muzzle of the weapon, or behind it. Then the way begins at the body.
static bool IsNearMuzzle(const QVec3& muzzle, const QVec3& target) {
	static constexpr f32 NEAR = 1500;
	return Distance(muzzle, target) < NEAR;
}

bool CActor::IsPointInTopLimit(const QVec3& point) {
	const QVec3 muzzle = GetAttackOrigin();
	const QVec3& start = IsNearMuzzle(muzzle, point) ? origin : muzzle;
	return !IsYawOutsideTopLimit(WrapDegrees(VectorYaw(point - start)), false, true);
}

bool CActor::IsAimPitchInLimits(const QVec3& point) {
	return m_AimPitch.current <= m_fYawRotateLimit[0] || m_AimPitch.current >= 360 - m_fYawRotateLimit[1];
}

// 1 for a point at the same height, and almost 0 for one far above or below.
f32 CActor::GetPitchFactor(const QVec3& point) {
	static constexpr f32 STEEP = 45;
	const f32 pitch = std::fabs(VectorPitch(point - GetAttackOrigin()));
	return 1 - (pitch >= STEEP ? STEEP - 1 : pitch) / STEEP;
}

// The angles for the body so that the weapon points to the target, though it may point beside where the body looks.
QEuler CActor::CalcAimAngles(const QVec3& start, const QVec3& forward, const QVec3& target) const {
	const QVec3 way = target - start;
	const bool isNear = IsNearMuzzle(start, target);
	const QVec3 level = isNear ? target - origin : way;
	const QEuler direct = VectorToAngles({level.x, way.y, level.z});
	if (isNear) {
		return {WrapDegrees(direct.elevation), WrapDegrees(direct.heading), 0};
	}
	// weapon = offset * aim, so the wanted aim is the inverse offset * direct.
	QMatrix3 aim = AxesFromAngles({m_AimPitch.current, m_BodyYaw.current, 0});
	Matrix3Transpose(aim);
	QMatrix3 offset = Matrix3Multiply(AxesFromAngles(VectorToAngles(forward)), aim);
	Matrix3Transpose(offset);
	const QEuler wanted = Matrix3ToAngles(Matrix3Multiply(offset, AxesFromAngles(direct)));
	return {WrapDegrees(wanted.elevation), WrapDegrees(wanted.heading), WrapDegrees(wanted.roll)};
}

// --- Aiming at a point

// A little inside the limits, where IsAimPitchInLimits is true.
static f32 KeepPitch(f32 pitch, f32 up, f32 down) {
	if (pitch >= 180 && pitch < 360 - down) {
		return 361 - down;
	}
	return pitch > up && pitch < 180 ? up - 1 : pitch;
}

// Turns the body as far as the legs let it, and the legs only when that isn't enough.
void CActor::TurnBodyFirst(f32 yaw) {
	static constexpr f32 ALMOST = 0.99f, SAME = 0.0001f;
	if (IsYawOutsideTopLimit(yaw, false, true)) {
		AIC_SetLegsYaw(yaw, 0);
		m_BodyYaw.target = yaw;
		return;
	}
	const f32 offset = WrapDegreesSigned(m_LegsYaw.current - yaw);
	if (!IsYawOutsideTopLimit(yaw, true, true) || std::fabs(offset) <= SAME) {
		m_BodyYaw.target = yaw;
	} else {
		m_BodyYaw.target = WrapDegrees(m_LegsYaw.current - std::copysign(ALMOST * m_fTopRotateLimit[1], offset));
	}
}

void CActor::AIC_AimAtPoint(const QVec3& point, i32 turnMode, bool flag) {
	static constexpr i32 TURN_ALL = 0, BODY_FIRST = 1, BODY_ONLY = 2;
	const i32 moveType = CalcMoveType();
	const bool isRushing = (m_dwActorControl & AICS_MOVE) && (moveType == EMT_MOVE_RUSH || moveType == EMT_MOVE_RUSHNOHACK);
	const bool isAtWall = moveType == EMT_MOVE_WALLATTACK || moveType == EMT_MOVE_WALLARMATTACK;
	if (IsThrowingAtWall() || isAtWall || (isRushing && m_nMoveSector != 1)) {
		return;
	}
	const QVec3 start = GetAttackOrigin();
	QVec3 forward;
	GetAimForward(forward);
	m_vAimPoint[0] = point;
	m_vAimPoint[1] = start + forward * Distance(point, start);
	m_dwActorState |= AISS_AIMPOINTSET;
	const QEuler wanted = CalcAimAngles(start, forward, point);
	m_AimPitch.target = KeepPitch(wanted.elevation, m_fYawRotateLimit[0], m_fYawRotateLimit[1]);
	if (turnMode == TURN_ALL) {
		AIC_SetLegsYaw(wanted.heading, 0);
		m_BodyYaw.target = wanted.heading;
	} else if (turnMode == BODY_FIRST) {
		TurnBodyFirst(wanted.heading);
	} else if (turnMode == BODY_ONLY && !IsYawOutsideTopLimit(wanted.heading, false, false)) {
		m_BodyYaw.target = wanted.heading;
	}
}
