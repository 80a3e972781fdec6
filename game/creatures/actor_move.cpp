// One move of an actor: his wishes change his velocity, the velocity carries him along walls and up steps, and then he
// looks for ground under his feet.
#include "game/creatures/actor_move.h"

#include "engine/math/angles.h"
#include "engine/skip_bits.h"
#include "game/core/game_cvars.h"
#include "game/core/must.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

CActorMove* g_pActorMove = nullptr;

static constexpr f32 STOP_SPEED = 100; // slower actors brake as if they were this fast
static constexpr f32 AIR_FRICTION = 0.1f;
static constexpr f32 JUMP_WISH = 10;
static constexpr f32 FASTEST_JUMP = 700;
static constexpr f32 LANDING_LOCK = 0.1f;
static constexpr f32 GROUND_REACH = 10;
static constexpr f32 DEAD_MINNORMAL = 0.98f; // dead actors slide off anything steeper
static constexpr f32 MAX_PITCH = 80;
static constexpr i32 WALK_MASK = LETS_WALKERS_PASS | LETS_ACTORS_PASS;

static f32 HorizontalLength(const QVec3& v) {
	return VectorLength(Horizontal(v));
}

static bool IsInSolid(const TraceResult& trace) {
	return trace.allSolid || trace.startSolid;
}

const BBox& CActorMove::CurrentBox() const {
	return m_pState->m_wFlags & AMF_DUCKED ? m_pCmd->m_DuckBox : m_pCmd->m_StandBox;
}

TraceResult CActorMove::Sweep(const QVec3& from, const QVec3& to, const BBox& box) const {
	TraceResult result{};
	g_pEM->Trace(&result, m_pCmd->m_pEntity, m_pCmd->m_dwTraceFilter, &from, &to, &box, WALK_MASK);
	return result;
}

void CActorMove::Move(TActorMoveCmd* command) {
	MUST(command->m_pState);
	m_pCmd = command;
	m_pState = command->m_pState;
	TActorMoveState& state = *m_pState;
	state.m_nTouchEntity = state.m_nGroundEntity = NO_ENTITY;
	state.m_fLandingSpeed = 0;
	state.m_bStuck = false;
	state.m_wFlags &= u16(~AMF_OF_ONE_MOVE);
	m_vOrigin = state.m_vOrigin;
	m_vVelocity = state.m_vVelocity;
	command->m_fForwardMove *= state.m_fSpeedScale;
	command->m_fSideMove *= state.m_fSpeedScale;
	BuildMoveAxes();
	MoveByType();
	if (state.m_fLockTime != 0) {
		if (command->m_fFrameTime >= state.m_fLockTime) {
			state.m_wFlags &= u16(~AMF_LANDING_LOCK);
			state.m_fLockTime = 0;
		} else {
			state.m_fLockTime -= command->m_fFrameTime;
		}
	}
	const bool isPlaceValid = TestGround();
	StoreResult(isPlaceValid || state.m_nMoveType != AMT_WALK);
}

void CActorMove::BuildMoveAxes() {
	m_pCmd->m_fOutYaw = m_pCmd->m_fYaw;
	m_pCmd->m_fOutPitch = std::clamp(m_pCmd->m_fPitch, -MAX_PITCH, MAX_PITCH);
	m_vForward = Normalized(AngleForward({0, m_pCmd->m_fYaw, 0}));
	m_vRight = Normalized(Cross({0, 1, 0}, m_vForward));
}

void CActorMove::MoveByType() {
	const i32 type = m_pState->m_nMoveType;
	if (type == AMT_WALK_WITHOUT_INPUT || type == AMT_FROZEN) {
		m_pCmd->m_fForwardMove = m_pCmd->m_fSideMove = m_pCmd->m_fUpMove = 0;
	}
	if (type == AMT_WALK) {
		Walk();
		TryJump();
		UpdateDuck();
	} else if (type == AMT_WALK_WITHOUT_INPUT) {
		Walk();
	} else if (type == AMT_FLY) {
		FreeFlyMove();
	} else if (type == AMT_FOLLOW) {
		FollowEntityMove();
	}
}

bool CActorMove::HasMotion() const {
	return !(m_pState->m_wFlags & AMF_ON_GROUND) || m_pCmd->m_fForwardMove != 0 || m_pCmd->m_fSideMove != 0 || m_pCmd->m_fUpMove != 0 ||
	       m_vVelocity.x != 0 || m_vVelocity.z != 0;
}

void CActorMove::Walk() {
	if (HasMotion()) {
		ApplyFriction();
		InputMove();
	}
}

// --- Velocity ---

// The factor by which friction reduces a speed.
static f32 SlowedShare(f32 speed, f32 friction, f32 time) {
	if (speed < 1) {
		return 0;
	}
	return std::max(speed - std::max(speed, STOP_SPEED) * friction * time, 0.0f) / speed;
}

void CActorMove::ApplyFriction() {
	const f32 friction = sv_level_friction.Float() * (m_pState->m_wFlags & AMF_ON_GROUND ? 1 : AIR_FRICTION);
	const f32 share = SlowedShare(HorizontalLength(m_vVelocity), friction, m_pCmd->m_fFrameTime);
	m_vVelocity.x *= share;
	m_vVelocity.z *= share;
}

void CActorMove::AccelerateToward(const QVec3& direction, f32 speed, f32 acceleration) {
	const f32 missing = speed - Dot(m_vVelocity, direction);
	if (missing > 0) {
		m_vVelocity += direction * std::min(acceleration * speed * m_pCmd->m_fFrameTime, missing);
	}
}

void CActorMove::InputMove() {
	const QVec3 wish = m_vForward * m_pCmd->m_fForwardMove + m_vRight * m_pCmd->m_fSideMove;
	f32 speed = VectorLength(wish);
	if (m_pCmd->m_fUpMove <= 0) {
		// Walking diagonally is no faster than walking straight.
		speed = std::min(speed, std::max(std::abs(m_pCmd->m_fForwardMove), std::abs(m_pCmd->m_fSideMove)));
	}
	const bool isOnGround = m_pState->m_wFlags & AMF_ON_GROUND;
	const bool isGroundRule = isOnGround || sv_level_airaccel.Float() == 0;
	AccelerateToward(Normalized(wish), speed, isGroundRule ? sv_level_accel.Float() : sv_level_airaccel.Float());
	if (!isOnGround) {
		m_vVelocity.y -= m_pState->m_fGravityScale * sv_level_gravity.Float() * m_pCmd->m_fFrameTime;
	}
	MoveWithStepUp();
}

void CActorMove::FreeFlyMove() {
	const QVec3 wish = m_vForward * m_pCmd->m_fForwardMove + m_vRight * m_pCmd->m_fSideMove + QVec3{0, m_pCmd->m_fUpMove, 0};
	AccelerateToward(Normalized(wish), VectorLength(wish), sv_level_accel.Float());
	m_vOrigin += m_vVelocity * m_pCmd->m_fFrameTime;
	m_vVelocity *= SlowedShare(VectorLength(m_vVelocity), sv_level_friction.Float(), m_pCmd->m_fFrameTime);
}

void CActorMove::FollowEntityMove() {
	if (!m_pCmd->m_pFollowEntity) {
		m_pState->m_nMoveType = AMT_WALK;
		return;
	}
	m_vVelocity = m_pCmd->m_pFollowEntity->origin - m_vOrigin;
	m_vOrigin = m_pCmd->m_pFollowEntity->origin;
}

void CActorMove::TryJump() {
	u16& flags = m_pState->m_wFlags;
	if (flags & AMF_LANDING_LOCK) {
		return;
	}
	if (m_pCmd->m_fUpMove < JUMP_WISH) {
		flags &= u16(~AMF_JUMP_HELD);
		return;
	}
	if (flags & AMF_JUMP_HELD || !(flags & AMF_ON_GROUND)) {
		return;
	}
	flags |= AMF_JUMP_HELD;
	m_vVelocity.y += m_pCmd->m_fJumpSpeed;
	const QVec3 run = Horizontal(m_vVelocity);
	if (VectorLengthSquared(run) > FASTEST_JUMP * FASTEST_JUMP) {
		const QVec3 clamped = Normalized(run) * m_pCmd->m_fJumpClampSpeed;
		m_vVelocity.x = clamped.x;
		m_vVelocity.z = clamped.z;
	}
}

void CActorMove::UpdateDuck() {
	u16& flags = m_pState->m_wFlags;
	if (m_pCmd->m_dwButtons & AMB_DUCK) {
		flags |= AMF_DUCKED;
	} else if (flags & AMF_DUCKED && !IsInSolid(Sweep(m_vOrigin, m_vOrigin, m_pCmd->m_StandBox))) {
		flags &= u16(~AMF_DUCKED);
	}
}

// --- Along walls and up steps ---

// Removes the part of the velocity that leads into the plane, and slightly more, so that the next slide doesn't touch the
// plane again.
static QVec3 ClipVelocity(const QVec3& velocity, const QVec3& normal) {
	const f32 into = Dot(velocity, normal) * 1.001f;
	const auto clip = [into](f32 part, f32 normalPart) {
		const f32 rest = part - normalPart * into;
		return rest > -0.1f && rest < 0.1f ? 0.0f : rest;
	};
	return {clip(velocity.x, normal.x), clip(velocity.y, normal.y), clip(velocity.z, normal.z)};
}

// Clips the velocity to all planes that have been hit so far, which are one or two.
static QVec3 ClipToPlanes(QVec3 velocity, const QVec3* planes, i32 count) {
	for (i32 i = 0; i < count; i++) {
		velocity = ClipVelocity(velocity, planes[i]);
		if (count == 1 || Dot(velocity, planes[1 - i]) >= 0) {
			return velocity;
		}
	}
	const QVec3 crease = Cross(planes[0], planes[1]);
	return crease * Dot(crease, velocity);
}

// Moves the origin along the velocity, and then once more along whatever it hits. True when nothing was in the way.
bool CActorMove::ClipAndSlide() {
	static constexpr i32 PASSES = 2;
	static constexpr f32 STEP_BACK = 3; // distance that is kept from the end of a longer slide, even in the open
	const QVec3 wished = m_vVelocity;
	f32 time = m_pCmd->m_fFrameTime;
	QVec3 planes[PASSES];
	i32 planeCount = 0;
	bool isFree = false;
	for (i32 pass = 0; pass < PASSES; pass++) {
		const TraceResult trace = Sweep(m_vOrigin, m_vOrigin + m_vVelocity * time, CurrentBox());
		if (trace.entity != NO_ENTITY) {
			m_pState->m_nTouchEntity = trace.entity;
			m_pState->m_nTouchPart = trace.part;
		}
		if (IsInSolid(trace)) {
			m_vVelocity = {};
			m_pState->m_bStuck = true;
			return false;
		}
		if (trace.fraction > 0) {
			const QVec3 way = trace.end - m_vOrigin;
			const bool isLong = VectorLengthSquared(way) > STEP_BACK * STEP_BACK;
			m_vOrigin = isLong ? trace.end - Normalized(way) * STEP_BACK : trace.end;
			planeCount = 0;
		}
		if (trace.fraction == 1) {
			isFree = pass == 0;
			break;
		}
		time -= time * trace.fraction;
		planes[planeCount++] = trace.normal;
		m_vVelocity = ClipToPlanes(m_vVelocity, planes, planeCount);
		if (Dot(m_vVelocity, wished) < 0) {
			m_vVelocity = {};
			break;
		}
	}
	if (m_pState->m_fLockTime > 0) {
		m_vVelocity = wished;
	}
	return isFree;
}

// Slides twice, on the ground and a step higher, and keeps the result that leads farther. Even a ducked actor needs room to
// stand on the step.
void CActorMove::MoveWithStepUp() {
	const QVec3 startOrigin = m_vOrigin, startVelocity = m_vVelocity;
	if (ClipAndSlide()) {
		return;
	}
	const QVec3 lowOrigin = m_vOrigin, lowVelocity = m_vVelocity;
	const QVec3 step = {0, sv_level_upstep.Float(), 0};
	const QVec3 raised = startOrigin + step;
	if (Sweep(raised, raised, m_pCmd->m_StandBox).allSolid) {
		return;
	}
	m_vOrigin = raised;
	m_vVelocity = startVelocity;
	ClipAndSlide();
	const TraceResult down = Sweep(m_vOrigin, m_vOrigin - step, m_pCmd->m_StandBox);
	if (!down.allSolid) {
		m_vOrigin = down.end;
	}
	const bool isShorter = HorizontalLength(m_vOrigin - startOrigin) < HorizontalLength(lowOrigin - startOrigin);
	const bool isTooSteep = down.fraction < 1 && down.normal.y < sv_level_minnormal.Float();
	if (isShorter || isTooSteep) {
		m_vOrigin = lowOrigin;
		m_vVelocity = lowVelocity;
	} else {
		m_vVelocity.y = lowVelocity.y;
	}
}

// --- Ground ---

// False when the actor is inside something.
bool CActorMove::TestGround() {
	TActorMoveState& state = *m_pState;
	const TraceResult trace = Sweep(m_vOrigin, m_vOrigin - QVec3{0, GROUND_REACH, 0}, CurrentBox());
	state.m_nGroundEntity = trace.entity;
	state.m_vProbeNormal = trace.normal;
	state.m_nTouchPart = trace.part;
	if (trace.allSolid) {
		state.m_nTouchEntity = trace.entity;
		return false;
	}
	if (trace.startSolid || trace.fraction >= 1) {
		state.m_wFlags = u16((state.m_wFlags & ~AMF_ON_GROUND) | AMF_NO_GROUND);
		if (trace.startSolid) {
			state.m_nTouchEntity = trace.entity;
		}
		return !trace.startSolid;
	}
	const bool isDead = m_pCmd->m_pEntity && m_pCmd->m_pEntity->m_dwState & ESB_DYING;
	if (isDead && trace.normal.y < DEAD_MINNORMAL) {
		state.m_wFlags &= u16(~AMF_ON_GROUND);
		return true;
	}
	if (!(state.m_wFlags & AMF_ON_GROUND)) {
		state.m_wFlags |= AMF_LANDED | AMF_LANDING_LOCK;
		ComputeLandingSpeed();
		state.m_fLockTime = LANDING_LOCK;
	}
	state.m_vGroundNormal = trace.normal;
	state.m_wFlags |= AMF_ON_GROUND;
	return true;
}

// With the initial vertical speed s, an actor who has risen by h has v² = s² - 2 g h.
void CActorMove::ComputeLandingSpeed() {
	const f32 start = m_pState->m_vVelocity.y;
	const f32 rise = m_vOrigin.y - m_pState->m_vOrigin.y;
	const f32 squared = start * start - 2 * sv_level_gravity.Float() * rise;
	if (squared >= 0) {
		m_pState->m_fLandingSpeed = -std::sqrt(squared) * (m_pState->m_wFlags & AMF_DUCKED ? 0.5f : 1.0f);
	}
}

void CActorMove::StoreResult(bool isPlaceValid) {
	m_pState->m_vVelocity = m_vVelocity;
	if (isPlaceValid) {
		m_pState->m_vOrigin = m_vOrigin;
	} else {
		m_pState->m_bStuck = true; // he stays where he was
	}
}
