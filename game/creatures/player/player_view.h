// What moves a player's view beside his own hand: kicks, sway, cameras and shock.
#pragma once

#include "engine/math/quaternion.h"
#include "engine/types.h"

class CMedia;

// A shot or a blast turns the view towards a target, and it comes back. Each pair is pitch and yaw, in degrees and
// seconds.
struct TViewKick {
	QEuler m_Value;
	QEuler m_Target;
	f32 m_fSpeed[2] = {10, 10};
	f32 m_fReturnSpeed[2] = {10, 10};
	f32 m_fReturnAccel[2] = {};
	f32 m_fLimit[2] = {10, 10}; // to both sides

	void Archive(CMedia& media);
};

// A hit moves the eye along a direction and tilts the view.
struct TCameraKick {
	f32 m_fAmount = 0;
	QVec3 m_vEyeOffset;
	QVec3 m_vDirection;
	f32 m_fTarget = 0;
	f32 m_fSpeed = 0;
	f32 m_fAccel = 0;
	f32 m_fReturnSpeed = 0;
	f32 m_fReturnAccel = 0;
	f32 m_fLimit = 0;
	f32 m_fAngle = 0;
	f32 m_fAngleSpeed = 0;
	f32 m_fAngleAccel = 0;
	f32 m_fAngleReturnSpeed = 0;
	f32 m_fAngleReturnAccel = 0;
	f32 m_fAngleLimit = 0;
	f32 m_fPitchFactor = 0; // how much of the angle turns the view in each way
	f32 m_fRollFactor = 0;

	void Archive(CMedia& media);
};

struct TSwayPoint {
	f32 x = 0, y = 0;
};

// The hands are never still: the view wanders along a curve from one random point to the next.
struct TWeaponSway {
	TSwayPoint m_Previous, m_PreviousTangent, m_Next, m_NextTangent;
	TSwayPoint m_Offset; // now, in degrees
	f32 m_fStart = 0;    // of this part of the curve; game clock, seconds

	void Archive(CMedia& media);
};

// A camera outside of the player's head.
struct TSpectatorCamera {
	i32 m_nRoom = -1;
	QVec3 m_vPosition;
	QEuler m_Angles;
	f32 m_fFov = 90;
	bool m_bValid = false;
	bool m_bFlag = false;
	i32 m_nMode = 1;
};

enum PlayerCameraMode : i32 {
	PCM_OWN,
	PCM_FOLLOW, // an entity
	PCM_ORBIT,  // around the player, by keys
	PCM_VEHICLE
};

// What m_nViewOffsetMode tells the client to do with the view's offset.
enum ViewOffsetMode : i32 {
	VOM_NONE,
	VOM_FORCED, // to look that way
	VOM_SECOND,
	VOM_KICK // to add it
};

// A blast throws a player down: the camera falls, lies, and comes up again, one stage after the other.
inline constexpr i32 SHOCK_STAGES = 4;

struct TShockStage {
	f32 fDuration; // seconds
	f32 fPitch;
	f32 fDistance; // of the camera, as a share of the eyes' height
};

// All players share them. Scripts may change how long they last.
extern TShockStage g_ShockStages[SHOCK_STAGES];

struct TShockCamera {
	f32 m_fStageTime = 0;
	f32 m_fFraction = 0; // of the stage
	f32 m_fPush = 1;     // how hard the blast still pushes
	QQuaternion m_Target, m_Previous, m_Current;
	f32 m_fFromDistance = 1;
	f32 m_fToDistance = 1;
	f32 m_fDistance = 1;
	f32 m_fTotalTime = 0;
	QVec3 m_vPushDirection;
};
