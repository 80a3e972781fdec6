// Everything that moves a player's view apart from his own input: kicks, sway, cameras and shock.
#pragma once

#include "engine/math/quaternion.h"
#include "engine/types.h"

class CMedia;

// A shot or a blast turns the view towards a target, and then the view returns. Each pair is pitch and yaw, in degrees and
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

// A hit moves the eye in a direction and tilts the view.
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
	f32 m_fPitchFactor = 0; // share of the angle that turns the view in each direction
	f32 m_fRollFactor = 0;

	void Archive(CMedia& media);
};

struct TSwayPoint {
	f32 x = 0, y = 0;
};

// Hands are never completely still: the view wanders along a curve between random points.
struct TWeaponSway {
	TSwayPoint m_Previous, m_PreviousTangent, m_Next, m_NextTangent;
	TSwayPoint m_Offset; // present value in degrees
	f64 m_fStart = 0;    // start of this part of the curve; game clock, seconds

	void Archive(CMedia& media);
};

// A camera outside the player's head.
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
	PCM_FOLLOW, // follows an entity
	PCM_ORBIT,  // moves around the player, controlled by keys
	PCM_VEHICLE
};

// How the client uses the offset of the view.
enum ViewOffsetMode : i32 {
	VOM_NONE,
	VOM_FORCED, // looks in that direction
	VOM_SECOND,
	VOM_KICK // adds it to the view
};

// A blast throws a player down. The camera falls, lies on the ground, and rises again, in these stages.
inline constexpr i32 SHOCK_STAGES = 4;

struct TShockStage {
	f32 fDuration; // seconds
	f32 fPitch;
	f32 fDistance; // of the camera, as a share of the eyes' height
};

// Shared by all players. Scripts may change how long they last.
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
	f32 m_fYaw = 0; // where he looks when he has got up again

	void Archive(CMedia& media);
};
