// Everything that moves a player's view from outside: kicks, cameras outside his head, and the fall after a blast.
#include <cmath>

#include "engine/client_effects.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/creatures/player/player.h"
#include "game/weapons/weapon.h"

static constexpr f32 AT_REST = 0.001f;

static constexpr TShockStage BUILT_IN_STAGES[SHOCK_STAGES] = {
	{0.25f, 0, 0.2f},
	{1.5f, 0, 0.2f},
	{0.5f, -70, 0.5f},
	{0.5f, 0, 1},
};
TShockStage g_ShockStages[SHOCK_STAGES] = {BUILT_IN_STAGES[0], BUILT_IN_STAGES[1], BUILT_IN_STAGES[2], BUILT_IN_STAGES[3]};

// --- In saves

void TViewKick::Archive(CMedia& media) {
	media.Archive(m_Value);
	media.Archive(m_Target);
	for (auto* pair : {&m_fSpeed, &m_fReturnSpeed, &m_fReturnAccel, &m_fLimit}) {
		media.Archive((*pair)[0]);
		media.Archive((*pair)[1]);
	}
}

void TCameraKick::Archive(CMedia& media) {
	for (f32* value : {&m_fTarget, &m_fSpeed, &m_fAccel, &m_fReturnSpeed, &m_fReturnAccel, &m_fLimit, &m_fAngle, &m_fAngleSpeed,
	                   &m_fAngleAccel, &m_fAngleReturnSpeed, &m_fAngleReturnAccel, &m_fAngleLimit, &m_fPitchFactor, &m_fRollFactor}) {
		media.Archive(*value);
	}
}

void TWeaponSway::Archive(CMedia& media) {
	TSwayPoint* points[] = {&m_Previous, &m_PreviousTangent, &m_Next, &m_NextTangent, &m_Offset};
	for (TSwayPoint* point : points) {
		media.Archive(point->x);
	}
	for (TSwayPoint* point : points) {
		media.Archive(point->y);
	}
	ArchiveGameSeconds(media, m_fStart);
}

// --- Kicks

// Moves the value towards the goal. True when it has arrived.
static bool MoveTowards(f32& value, f32 goal, f32 step) {
	if (std::fabs(goal - value) <= step) {
		value = goal;
		return true;
	}
	value += std::copysign(step, goal - value);
	return false;
}

static void AdvanceKick(TViewKick& kick, i32 axis, f32 time, u32& flags, u32 returns) {
	f32& value = axis == 0 ? kick.m_Value.elevation : kick.m_Value.heading;
	f32& target = axis == 0 ? kick.m_Target.elevation : kick.m_Target.heading;
	if (!(flags & returns)) {
		if (MoveTowards(value, target, kick.m_fSpeed[axis] * time)) {
			target = 0;
			flags |= returns;
		}
	} else if (std::fabs(value - target) > AT_REST) {
		MoveTowards(value, target, kick.m_fReturnSpeed[axis] * time);
		kick.m_fReturnSpeed[axis] += kick.m_fReturnAccel[axis] * time;
	}
	const f32 limit = std::fabs(kick.m_fLimit[axis]);
	value = std::clamp(value, -limit, limit);
}

void CPlayer::AdvanceKicks() {
	if (m_nViewOffsetMode != VOM_KICK) {
		m_ForcedViewAngles = {};
		m_nViewOffsetMode = VOM_NONE;
		return;
	}
	CWeapon* weapon = GetCurrentWeapon();
	if (weapon && weapon->GetState() != EWST_RECHARGING) {
		m_ViewKick.m_Target.elevation = m_ViewKick.m_Target.heading = 0;
		m_dwPlayerFlags |= PLF_PITCH_RETURNS | PLF_YAW_RETURNS;
	}
	AdvanceKick(m_ViewKick, 0, m_fFrameTime, m_dwPlayerFlags, PLF_PITCH_RETURNS);
	AdvanceKick(m_ViewKick, 1, m_fFrameTime, m_dwPlayerFlags, PLF_YAW_RETURNS);
	m_ForcedViewAngles = m_ViewKick.m_Value;
	AdvanceCameraKick(m_fFrameTime);
}

void CPlayer::AdvanceCameraKick(f32 time) {
	TCameraKick& kick = m_CameraKick;
	if (!HasPlayerFlag(PLF_CAMERA_RETURNS)) {
		kick.m_fAmount += kick.m_fSpeed * time;
		kick.m_fSpeed += kick.m_fAccel * time;
		kick.m_fAngle += kick.m_fAngleSpeed * time;
		kick.m_fAngleSpeed += kick.m_fAngleAccel * time;
		if (kick.m_fAmount > kick.m_fTarget) {
			kick.m_fAmount = kick.m_fTarget;
			kick.m_fTarget = 0;
			m_dwPlayerFlags |= PLF_CAMERA_RETURNS;
		}
	} else {
		if (std::fabs(kick.m_fAmount - kick.m_fTarget) > AT_REST) {
			if (MoveTowards(kick.m_fAmount, kick.m_fTarget, kick.m_fReturnSpeed * time)) {
				kick.m_fLimit = 0;
			}
			kick.m_fReturnSpeed += kick.m_fReturnAccel * time;
		}
		if (std::fabs(kick.m_fAngle) > AT_REST) {
			if (MoveTowards(kick.m_fAngle, 0, kick.m_fAngleReturnSpeed * time)) {
				kick.m_fAngleLimit = 0;
			}
			kick.m_fAngleReturnSpeed += kick.m_fAngleReturnAccel * time;
		}
	}
	kick.m_fTarget = std::clamp(kick.m_fTarget, -std::fabs(kick.m_fLimit), std::fabs(kick.m_fLimit));
	kick.m_fAngle = std::clamp(kick.m_fAngle, -std::fabs(kick.m_fAngleLimit), std::fabs(kick.m_fAngleLimit));
	kick.m_vEyeOffset = kick.m_vDirection * kick.m_fAmount;
	m_ForcedViewAngles.elevation += kick.m_fPitchFactor * kick.m_fAngle;
	m_ForcedViewAngles.roll += kick.m_fRollFactor * kick.m_fAngle;
}

// --- Cameras

void CPlayer::UpdateSpectatorCamera() {
	TSpectatorCamera& camera = m_SpectatorCamera;
	switch (m_nCameraMode) {
	case PCM_FOLLOW: FollowWithCamera(); break;
	case PCM_VEHICLE: // the vehicle has placed it
		camera.m_bValid = camera.m_bFlag = true;
		camera.m_vPosition = m_vViewOrigin;
		camera.m_Angles = m_aViewAngles;
		camera.m_fFov = m_fFov;
		camera.m_nRoom = room;
		break;
	case PCM_ORBIT: OrbitCamera(); break;
	default:
		camera.m_bValid = false;
		if (HasPlayerFlag(PLF_SHELL_SHOCKED)) {
			if (m_nShownFrame != m_nLoadedFrame) { // a loaded game shows its frame again
				UpdateShockCamera();
			}
			QVec3 offset;
			GetCenterOffset(offset);
			camera.m_bValid = camera.m_bFlag = true;
			camera.m_vPosition = origin + offset * m_ShockCamera.m_fDistance;
			camera.m_Angles = Matrix3ToAngles(QuaternionToMatrix(m_ShockCamera.m_Current));
			camera.m_fFov = m_fFov;
			camera.m_nRoom = room;
		}
	}
}

void CPlayer::FollowWithCamera() {
	TSpectatorCamera& camera = m_SpectatorCamera;
	CEntity* followed = m_nCameraTarget.Get();
	camera.m_bValid = followed;
	if (followed) {
		followed->GetCenter(camera.m_vPosition);
		camera.m_Angles = followed->angles;
		camera.m_fFov = followed->m_fFov;
		camera.m_nRoom = followed->room;
	}
}

// Moves around the player's eyes, controlled by the numeric keypad.
void CPlayer::OrbitCamera() {
	enum Key : i32 { FASTER = 0x32, UP = 0x25, DOWN = 0x18, LEFT = 0x24, RIGHT = 0x17, NEARER = 0x26, FARTHER = 0x19 };
	static constexpr f32 TURN = 0.4f, FAST = 10, SPEED = 1000, SHORTEST_SQUARED = 0.001f;
	const auto isDown = [](i32 key) { return gm->pInput && gm->pInput->IsKeyDown(key); };
	const f32 turn = f32(m_fFrameTime * TURN * (isDown(FASTER) ? FAST : 1) * DEGREES_PER_RADIAN);
	QVec3& offset = m_vOrbitOffset;
	const QVec3 level = Normalized(Cross(offset, {0, 1, 0})), upright = Normalized(Cross(offset, level));
	offset = RotateVectorAroundAxis(offset, level, turn * f32(isDown(UP) - isDown(DOWN)));
	offset = RotateVectorAroundAxis(offset, upright, turn * f32(isDown(LEFT) - isDown(RIGHT)));
	const f32 step = SPEED * m_fFrameTime;
	const QVec3 direction = Normalized(offset);
	if (isDown(NEARER) && VectorLength(offset) > step) {
		offset -= direction * step;
	}
	if (isDown(FARTHER)) {
		offset += direction * step;
	}
	if (VectorLengthSquared(offset) < SHORTEST_SQUARED) {
		offset = {1, 0, 0};
	}
	TSpectatorCamera& camera = m_SpectatorCamera;
	QVec3 eye;
	GetCenter(eye);
	camera.m_vPosition = eye - offset;
	camera.m_Angles = VectorToAngles(offset);
	camera.m_nRoom = room;
	camera.m_bValid = true;
}

// --- The fall after a blast

static ClientFXRecord MakeWeaponMove(i32 originator) {
	return ClientFXRecord(EFX_HUD_MOVEWEAPON, originator).SetOrigin({}).SetAuxpos({1, 0, 0});
}

void CPlayer::StartShellShock(const QVec3& blow) {
	static constexpr f32 QUARTER = 0.707f, SHORTEST_AXIS = 0.01f, HIDDEN_WEAPON = -550;
	if (HasPlayerFlag(PLF_SHELL_SHOCKED)) {
		return;
	}
	TShockCamera& shock = m_ShockCamera;
	shock = {};
	shock.m_fYaw = -m_fLastYaw;
	m_nShockStage = -1;
	shock.m_vPushDirection = {-blow.x, 0, -blow.z};
	SetPlayerFlag(PLF_SHELL_SHOCKED, true);
	const QQuaternion start = AnglesToQuaternion({-m_fLastPitch, shock.m_fYaw, 0});
	ClientFXRecord effect = MakeWeaponMove(dwNumber);
	effect.origin = {0, HIDDEN_WEAPON, 0};
	SendToClient(effect);

	// He turns around the horizontal axis perpendicular to the blow.
	const QVec3 direction = Normalized(blow);
	QVec3 axis = {-direction.z, 0, direction.x};
	axis = VectorLength(axis) < SHORTEST_AXIS ? QVec3{1, 0, 0} : Normalized(axis);
	shock.m_Previous = shock.m_Current = start;
	shock.m_Target = QuaternionMultiply(start, {QUARTER * axis.x, QUARTER * axis.y, QUARTER * axis.z, QUARTER});
	shock.m_fToDistance = g_ShockStages[0].fDistance;
}

void CPlayer::UpdateShockCamera() {
	static constexpr f32 PI = 3.14159265f;
	TShockCamera& shock = m_ShockCamera;
	if (m_nShockStage == -1) {
		m_nShockStage = 0;
		shock.m_fStageTime = shock.m_fFraction = 0;
		shock.m_fFromDistance = shock.m_fDistance = 1;
		shock.m_fToDistance = g_ShockStages[0].fDistance;
	}
	shock.m_fStageTime += m_fFrameTime;
	const f32 duration = g_ShockStages[m_nShockStage].fDuration;
	shock.m_fFraction = duration > 0 ? shock.m_fStageTime / duration : 1;
	if (shock.m_fFraction >= 1) {
		if (m_nShockStage + 1 == SHOCK_STAGES) {
			EndShock();
			return;
		}
		BeginShockStage(m_nShockStage + 1);
	}
	if (m_nShockStage >= 2) {
		shock.m_Current = QuaternionSlerp(shock.m_Previous, shock.m_Target, shock.m_fFraction);
		shock.m_fDistance = (1 - shock.m_fFraction) * shock.m_fFromDistance + shock.m_fFraction * shock.m_fToDistance;
		return;
	}
	shock.m_fTotalTime += m_fFrameTime;
	const f32 whole = g_ShockStages[0].fDuration + g_ShockStages[1].fDuration;
	const f32 x = whole > 0 ? shock.m_fTotalTime / whole : 1;
	shock.m_fPush = std::fabs(std::cos(4 * PI * x) * (1 - x) * (1 - x));
	if (m_nShockStage == 0) {
		shock.m_Current = QuaternionSlerp(shock.m_Previous, shock.m_Target, shock.m_fFraction);
	}
	shock.m_fDistance = (1 - shock.m_fPush) * shock.m_fToDistance + shock.m_fPush * shock.m_fFromDistance;
}

void CPlayer::BeginShockStage(i32 stage) {
	static constexpr i32 GETS_UP = 2;
	TShockCamera& shock = m_ShockCamera;
	m_nShockStage = stage;
	if (stage == GETS_UP) {
		const QEuler lying = Matrix3ToAngles(QuaternionToMatrix(shock.m_Current));
		shock.m_fYaw = lying.heading;
		shock.m_Current = AnglesToQuaternion(lying);
		SendToClient(MakeWeaponMove(dwNumber));
	}
	shock.m_fStageTime = shock.m_fFraction = 0;
	shock.m_Target = AnglesToQuaternion({g_ShockStages[stage].fPitch, shock.m_fYaw, 0});
	shock.m_Previous = shock.m_Current;
	shock.m_fFromDistance = shock.m_fDistance;
	shock.m_fToDistance = g_ShockStages[stage].fDistance;
}

void CPlayer::EndShock() {
	m_nShockStage = -1;
	SetPlayerFlag(PLF_SHELL_SHOCKED, false);
	m_CameraKick.m_vEyeOffset = {};
	m_fLastPitch = 0;
	m_fLastYaw = -m_ShockCamera.m_fYaw;
	SetViewAngles({0, m_ShockCamera.m_fYaw, 0});
	RestoreShockTimes();
}

// The player who has changed them for everybody restores the built-in ones.
void CPlayer::RestoreShockTimes() {
	if (HasPlayerFlag(PLF_SHOCK_TIMES_CHANGED)) {
		SetPlayerFlag(PLF_SHOCK_TIMES_CHANGED, false);
		for (i32 i = 0; i < SHOCK_STAGES; i++) {
			g_ShockStages[i].fDuration = BUILT_IN_STAGES[i].fDuration;
		}
	}
}

void CPlayer::SetViewAngles(const QEuler& euler) {
	m_ForcedViewAngles = {euler.elevation, -euler.heading, euler.roll};
	m_nViewOffsetMode = VOM_FORCED;
}
