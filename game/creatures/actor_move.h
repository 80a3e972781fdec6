// Moves a walking box through the world, step by step.
#pragma once

#include "engine/trace_records.h"

class CEntity;

enum ActorMoveType : i32 {
	AMT_WALK = 0,
	AMT_FLY = 3,    // through everything
	AMT_FOLLOW = 5, // another entity
	AMT_WALK_WITHOUT_INPUT = 7,
	AMT_FROZEN = 8,
};

enum ActorMoveFlags : u16 {
	AMF_ON_GROUND = 0x1,
	AMF_DUCKED = 0x2,
	AMF_JUMP_HELD = 0x40, // the next jump needs the wish to end first
	AMF_LANDING_LOCK = 0x80,
	AMF_LANDED = 0x400, // during this move
	AMF_NO_GROUND = 0x800,
	AMF_OF_ONE_MOVE = 0x200 | AMF_LANDED | AMF_NO_GROUND
};

inline constexpr u32 AMB_DUCK = 0x200; // of TActorMoveCmd::m_dwButtons

// What lasts from one move to the next; the caller keeps it.
struct TActorMoveState {
	i32 m_nMoveType = AMT_WALK;
	QVec3 m_vOrigin;
	QVec3 m_vVelocity;
	u16 m_wFlags = 0;
	f32 m_fLockTime = 0;     // seconds left of the landing lock
	f32 m_fSpeedScale = 1;   // factor of the wished speeds
	f32 m_fGravityScale = 1; // factor of sv_level_gravity
	i32 m_nTouchEntity = NO_ENTITY;
	i32 m_nTouchPart = 0;
	QVec3 m_vGroundNormal; // of the ground on which the actor stands
	i32 m_nGroundEntity = NO_ENTITY;
	QVec3 m_vProbeNormal; // of whatever the last look for ground met
	u8 m_bStuck = 0;
	f32 m_fLandingSpeed = 0; // negative after a landing
};

// One frame's wishes.
struct TActorMoveCmd {
	TActorMoveState* m_pState = nullptr;
	f32 m_fPitch = 0;
	f32 m_fYaw = 0;
	f32 m_fForwardMove = 0; // units a second; the move scales it and the next in place
	f32 m_fSideMove = 0;
	f32 m_fUpMove = 0; // 10 and more asks for a jump
	u32 m_dwButtons = 0;
	f32 m_fFrameTime = 0; // seconds
	BBox m_StandBox;
	BBox m_DuckBox;
	CEntity* m_pEntity = nullptr; // who moves: no trace meets him
	u32 m_dwTraceFilter = 0;      // types of entities that stop him
	f32 m_fJumpSpeed = 0;
	f32 m_fJumpClampSpeed = 0; // horizontal speed of who jumps while running too fast
	f32 m_fOutYaw = 0;
	f32 m_fOutPitch = 0;
	CEntity* m_pFollowEntity = nullptr;
};

// There is one, g_pActorMove, from InitGame to ShutdownGame. It keeps nothing between two moves.
class CActorMove {
public:
	// Advances the command's state by one frame.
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
