// The barrel of a gun: two angles relative to the body, which turn bones of the model, and everything that depends on its
// direction.
//
// A single bone for both angles gets them unchanged. With two bones, each turns around an axis of its own: the left-right
// bone around its first, the up-down bone around its second. The rest is read back from the model's tags in the same step.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/model.h"
#include "game/creatures/vehicles/technics.h"
#include "game/effects/monster_sounds.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon_manager.h"

bool IsAngleBetween(f32 angle, f32 low, f32 high) {
	const auto fold = [](f32 value) {
		static constexpr f32 HARDLY = 0.0001f;
		const f32 rest = std::fmod(value, 360.0f);
		return rest < -HARDLY ? rest + 360 : rest < HARDLY ? 0 : rest;
	};
	angle = fold(angle);
	low = fold(low);
	high = fold(high);
	return high >= low ? angle >= low && angle <= high : angle >= low || angle <= high;
}

// --- Directions

const char* CTechnics::GetFireTagName() {
	const char* name = g_pWeaponMgr ? g_pWeaponMgr->GetFireTagName(m_nCurrentWeapon) : nullptr;
	return name && m_pModel && m_pModel->FindTag(name) != -1 ? name : "tag_fire1";
}

static QVec3 GetBarrelAxis(const QMatrix4& fireTag) {
	return Matrix3FromMatrix4(fireTag).rows[2];
}

// Whether the model stays level while its shots go up or down.
bool CTechnics::HidesTilt() const {
	const CMonster* driver = GetDriver();
	return Has(TEF_HIDES_UD) && driver && driver->m_dwType != ET_PLAYER;
}

void CTechnics::UpdateFireDirection() {
	const bool isTiltHidden = HidesTilt() && HasOneBone();
	if (isTiltHidden) {
		TurnOneBone(m_fUD);
	}
	QMatrix4 muzzle;
	if (GetTagMatrixByName(GetFireTagName(), muzzle, false)) {
		m_vFireDir = GetBarrelAxis(muzzle);
	}
	if (isTiltHidden) {
		TurnOneBone(0);
	}
}

void CTechnics::GetAttackStartPosition(QVec3& out) {
	static constexpr f32 BEFORE_EYE = 1000;
	const CMonster* driver = GetDriver();
	QMatrix4 muzzle;
	if (driver && driver->m_dwType == ET_PLAYER) {
		out = driver->m_vViewOrigin + AngleForward(driver->m_aViewAngles) * BEFORE_EYE;
	} else if (GetTagMatrixByName(GetFireTagName(), muzzle, false)) {
		out = MatrixGetTranslation(muzzle);
	} else {
		CMonster::GetAttackStartPosition(out);
	}
}

void CTechnics::GetAimDirection(QVec3& out) {
	const CMonster* driver = GetDriver();
	QMatrix4 muzzle;
	if (m_eTechKind == ETK_VEHICLE && GetTagMatrixByName(GetFireTagName(), muzzle, false)) {
		out = GetBarrelAxis(muzzle);
	} else if (driver && driver->m_dwType == ET_PLAYER) {
		out = AngleForward(driver->m_aViewAngles);
	} else {
		CEntity::GetAimDirection(out);
	}
}

// The barrel aims at near points from the muzzle, and at distant ones from its centre.
f32 CTechnics::GetYawToPoint(const QVec3& point) {
	static constexpr f32 NEAR = 8; // limit for the difference between the two, in degrees
	const f32 fromOrigin = VectorYaw(point - origin), fromMuzzle = VectorYaw(point - GetAttackOrigin());
	return std::fabs(WrapDegreesSigned(fromMuzzle - fromOrigin)) >= NEAR ? fromMuzzle : fromOrigin;
}

// Makes the line of the barrel go through the point, not the parallel line through the axis.
f32 CTechnics::GetPitchToPoint(const QVec3& point) {
	const QVec3 axis = origin + m_vUDBoneOfs;
	const QVec3 along = Normalized(GetAttackOrigin() - axis);
	QMatrix4 bone;
	QVec3 across;
	if (CEntity::GetTagMatrix(nBoneController[1], bone, false)) {
		across = Normalized(Cross(Matrix3FromMatrix4(bone).rows[1], along));
	}
	if (Has(TEF_UD_INVERTED)) {
		across = -across;
	}
	across -= along * Dot(along, across);
	return VectorPitch(point - (axis + across * m_fUDBarrelOfs));
}

// --- Bones

void CTechnics::TurnOneBone(f32 ud) {
	SetControllerAngles(1, -ud, m_fLR, 0);
	PreUpdate();
}

// Turns a controller's bone around one of the bone's own axes.
void CTechnics::TurnBone(i32 controller, i32 axis, f32 angle) {
	SetControllerAngles(controller, 0, 0, 0);
	PreUpdate();
	QMatrix4 bone;
	if (CEntity::GetTagMatrix(nBoneController[controller], bone, false)) {
		const QVec3 about = Normalized(Matrix3FromMatrix4(bone).rows[axis]);
		const QEuler turn = Matrix4ToAngles(MatrixRotationAxis(about, f32(angle * RADIANS_PER_DEGREE)));
		SetControllerAngles(controller, turn.elevation, turn.heading, turn.roll);
	}
}

void CTechnics::UpdateBoneControllers() {
	const f32 ud = HidesTilt() && HasOneBone() ? 0 : m_fUD;
	if (m_fLR == m_fShownLR && ud == m_fShownUD) {
		return; // each frame begins with the last angles of the bones
	}
	m_fShownLR = m_fLR;
	m_fShownUD = ud;
	if (HasOneBone()) {
		TurnOneBone(ud);
		return;
	}
	// The controllers turn around the axes of the model.
	const QEuler body = angles;
	angles = {};
	TurnBone(0, 0, m_fLR);
	TurnBone(1, 1, m_fUD);
	angles = body;
	m_nTagStamp = -1;
	PreUpdate();
}

void CTechnics::ResetVehicle() {
	m_fLR = m_fUD = 0;
	UpdateBoneControllers();
}

// --- Aiming

// The player turns the barrel as far as it goes.
void CTechnics::AimByHand(const UserCmd& command, CMonster& driver) {
	const f32 step = m_fAimSpeed * command.seconds;
	const f32 lr = m_fLR + std::clamp(-command.yaw, -step, step);
	const f32 change = std::clamp(command.pitch, -step, step);
	const f32 ud = m_fUD + (Has(TEF_UD_INVERTED) ? -change : change);
	if (m_fLRMin >= m_fLRMax || IsAngleBetween(lr, m_fLRMin, m_fLRMax)) {
		m_fLR = lr;
	}
	if (m_fUDMin >= m_fUDMax || IsAngleBetween(Has(TEF_UD_INVERTED) ? -ud : ud, m_fUDMin, m_fUDMax)) {
		m_fUD = ud;
	}
	QVec3 seat;
	if (m_eTechKind == ETK_STATIONARY && driver.m_pShadow && GetSeat(seat, true)) {
		driver.m_pShadow->SetMoveModeToPoint(MSJM_CREW, seat, -1);
	}
	driver.angles.heading = m_fLR + angles.heading;
}

static f32 StepTowards(f32 from, f32 way, f32 step) {
	return from + std::clamp(way, -step, step);
}

// Turns towards the point that it is meant to look at.
void CTechnics::AimBySelf(bool hasDriver) {
	const f32 step = m_fAimSpeed * m_fFrameTime;
	const f32 yaw = GetYawToPoint(m_vLookPoint) - (angles.heading + m_fAimYawOffset);
	const f32 pitch = GetPitchToPoint(m_vLookPoint) - (angles.elevation + m_fAimPitchOffset);
	const f32 lr = StepTowards(m_fLR, WrapDegreesSigned(yaw - m_fLR), step);
	const f32 ud = StepTowards(m_fUD, (Has(TEF_UD_INVERTED) ? -pitch : pitch) - m_fUD, step);
	if (IsAngleBetween(lr, m_fLRMin, m_fLRMax)) {
		m_fLR = lr;
	}
	if (IsAngleBetween(Has(TEF_UD_INVERTED) && !hasDriver ? -ud : ud, m_fUDMin, m_fUDMax)) {
		m_fUD = ud;
	}
}

void CTechnics::AimTurret(const UserCmd* command) {
	const f32 oldLR = m_fLR, oldUD = m_fUD;
	CMonster* driver = GetDriver();
	if (!command) {
		AimBySelf(driver);
	} else if (driver) {
		AimByHand(*command, *driver);
	}
	UpdateRotationSound(oldLR, oldUD);
	UpdateBoneControllers();
	UpdateDriverCamera();
	PlaceDriver();
	if (m_fLR != oldLR || m_fUD != oldUD) {
		UpdateShape();
	}
}

// --- Sounds

namespace {

// One of the two angles, with its flags and its last resting position.
struct TurnAxis {
	f32 angle, oldAngle;
	f32& settled;
	u32 rests, grew;

	void Update(u32& flags) {
		static constexpr f32 LEAST = 1;
		const bool grows = angle > oldAngle;
		if (flags & rests) {
			if (std::fabs(angle - settled) > LEAST) {
				flags = (flags & ~(rests | grew)) | (grows ? grew : 0);
			}
		} else if (angle == oldAngle || grows != bool(flags & grew)) {
			flags |= rests;
			settled = angle;
		}
	}
};

} // namespace

void CTechnics::UpdateRotationSound(f32 oldLR, f32 oldUD) {
	TurnAxis{m_fLR, oldLR, m_fLRSettled, TEF_LR_RESTS, TEF_LR_GREW}.Update(m_uTechFlags);
	TurnAxis{m_fUD, oldUD, m_fUDSettled, TEF_UD_RESTS, TEF_UD_GREW}.Update(m_uTechFlags);
	const bool turns = !Has(TEF_LR_RESTS) || !Has(TEF_UD_RESTS);
	if (turns == Has(TEF_SOUNDS)) {
		return;
	}
	SetTechFlag(TEF_SOUNDS, turns);
	if (turns) {
		PlayBodySound(MST_TECHNICS_ROTATE_START, 0);
		PlayMonsterSound(MST_TECHNICS_ROTATE, -1);
	} else {
		StopSoundList(MST_TECHNICS_ROTATE);
	}
}
