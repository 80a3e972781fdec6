// Moves a walking box through the world, step by step.
#pragma once

#include "engine/trace_records.h"

class CEntity;

enum ActorMoveType : i32 {
	AMT_WALK = 0,
	AMT_FLY = 3,    // passes through everything
	AMT_FOLLOW = 5, // follows another entity
	AMT_WALK_WITHOUT_INPUT = 7,
	AMT_FROZEN = 8,
};

enum ActorMoveFlags : u16 {
	AMF_ON_GROUND = 0x1,
	AMF_DUCKED = 0x2,
	AMF_JUMP_HELD = 0x40, // a new jump needs a new wish
	AMF_LANDING_LOCK = 0x80,
	AMF_LANDED = 0x400, // during this move
	AMF_NO_GROUND = 0x800,
	AMF_OF_ONE_MOVE = 0x200 | AMF_LANDED | AMF_NO_GROUND
};

inline constexpr u32 AMB_DUCK = 0x200; // of TActorMoveCmd::m_dwButtons

// The state that lasts from one move to the next. The caller keeps it.
struct TActorMoveState {
	i32 m_nMoveType = AMT_WALK;
	QVec3 m_vOrigin;
	QVec3 m_vVelocity;
	u16 m_wFlags = 0;
	f32 m_fLockTime = 0;     // remaining seconds of the landing lock
	f32 m_fSpeedScale = 1;   // factor of the wished speeds
	f32 m_fGravityScale = 1; // factor for sv_level_gravity
	i32 m_nTouchEntity = NO_ENTITY;
	i32 m_nTouchPart = 0;
	QVec3 m_vGroundNormal; // normal of the ground on which the actor stands
	i32 m_nGroundEntity = NO_ENTITY;
	QVec3 m_vProbeNormal; // normal of what the last search for ground has found
	u8 m_bStuck = 0;
	f32 m_fLandingSpeed = 0; // negative after a landing
};

// The wishes for one frame.
struct TActorMoveCmd {
	TActorMoveState* m_pState = nullptr;
	f32 m_fPitch = 0;
	f32 m_fYaw = 0;
	f32 m_fForwardMove = 0; // units a second; the move scales this and the next value in place
	f32 m_fSideMove = 0;
	f32 m_fUpMove = 0; // 10 or more asks for a jump
	u32 m_dwButtons = 0;
	f32 m_fFrameTime = 0; // seconds
	BBox m_StandBox;
	BBox m_DuckBox;
	CEntity* m_pEntity = nullptr; // the entity that moves; traces ignore it
	u32 m_dwTraceFilter = 0;      // types of entities that stop him
	f32 m_fJumpSpeed = 0;
	f32 m_fJumpClampSpeed = 0; // horizontal speed to which a jump from a faster run is limited
	f32 m_fOutYaw = 0;
	f32 m_fOutPitch = 0;
	CEntity* m_pFollowEntity = nullptr;
};

// There is one, g_pActorMove, from InitGame to ShutdownGame. It has no state between two moves.
class CActorMove {
public:
	// Advances the state of the command by one frame.
	virtual void Move(TActorMoveCmd* command);

private:
	void BuildMoveAxes();
	void MoveByType();
	bool HasMotion() const;

	void Walk();
	void ApplyFriction();
	void InputMove();
	void AccelerateToward(const QVec3& direction, f32 speed, f32 acceleration);
	void FreeFlyMove();
	void FollowEntityMove();
	void TryJump();
	void UpdateDuck();

	void MoveWithStepUp();
	bool ClipAndSlide();

	bool TestGround();
	void ComputeLandingSpeed();
	void StoreResult(bool isPlaceValid);

	const BBox& CurrentBox() const;
	TraceResult Sweep(const QVec3& from, const QVec3& to, const BBox& box) const;

	TActorMoveCmd* m_pCmd = nullptr;
	TActorMoveState* m_pState = nullptr;
	QVec3 m_vOrigin;
	QVec3 m_vVelocity;
	QVec3 m_vForward; // of the yaw alone
	QVec3 m_vRight;
};

extern CActorMove* g_pActorMove;
