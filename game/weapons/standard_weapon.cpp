#include "game/weapons/standard_weapon.h"

#include <algorithm>

#include "engine/client_effects.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon_parameters.h"

CWeaponStd::CWeaponStd(CMonster* owner, bool hidden, const TGun& gun)
	: CWeapon(owner, hidden), m_nNextActionTimeMs(GetGameTime()), m_Gun(gun) {
	SetAmmoType(AMMO_TOTAL);
}

// --- Parameters and saved games

void CWeaponStd::ResetParameters() {
	CWeapon::ResetParameters();
	m_ShotInfo[EWM_PRIMARY] = m_ShotInfo[EWM_SECONDARY] = {};
	SetAmmoType(m_Gun.ammoType);
	m_fActivatingTime = m_fDeactivatingTime = 1.0f;
	m_fCrosshairLineLength = 10.0f;
	m_fDeactDeep = 1000.0f;
	m_fMaxDist = 1500000.0f;
	m_fDamage = 25.0f;
	m_nClipCapacity = m_Gun.clipCapacity;
	m_fZoomFOV = 90.0f;
	m_nFireModesCount = 2;
}

void CWeaponStd::ProcessParameters(CWeaponParameters& parameters) {
	CWeapon::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fCrosshairLineLength));
	parameters.Process(PARAMETER(m_fDeactDeep));
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_nClipCapacity));
	parameters.Process(PARAMETER(m_fZoomFOV));
	parameters.Process(PARAMETER(m_nFireModesCount), 1, 2);
#define PROCESS_PRIMARY(value) parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].value));
	FOR_EACH_SHOT_PARAMETER(PROCESS_PRIMARY)
#undef PROCESS_PRIMARY
#define PROCESS_SECONDARY(value) parameters.Process(PARAMETER(m_ShotInfo[EWM_SECONDARY].value));
	FOR_EACH_SHOT_PARAMETER(PROCESS_SECONDARY)
#undef PROCESS_SECONDARY
}

void CWeaponStd::ProcessSpread(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpread));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fMaxSpread));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadStateSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadIncSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadIncAccel));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadDecSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadDecAccel));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadDucked));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadWalkDucked));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadWalk));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadRun));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpreadFly));
}

void CWeaponStd::ProcessKickTimes(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fRandomKickYawTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fRandomKickPitchTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickYawIncSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickPitchIncSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickYawDecSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickPitchDecSpeed));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickYawDecAccel));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickPitchDecAccel));
}

void CWeaponStd::ProcessHeavyWeapon(CWeaponParameters& parameters, bool kicksAtRandom) {
	CWeapon::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fDeactDeep));
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_nClipCapacity));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChargeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fReloadTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fReloadTimeFull));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fBulletKick));
	ProcessSpread(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickYaw));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickPitch));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fMaxKickYaw));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fMaxKickPitch));
	if (kicksAtRandom) {
		parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fRandomKickYaw));
		parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fRandomKickPitch));
	}
	ProcessKickTimes(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChangeModeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpeedUp));
}

static void ArchiveShotValue(CMedia& media, f32& value) {
	media.Archive(value);
}

static void ArchiveShotValue(CMedia& media, i32& value) {
	media.ArchiveUnsigned(value);
}

static void ArchiveShotInfo(CMedia& media, TShotInfo& info) {
#define ARCHIVE_VALUE(type, name, value) ArchiveShotValue(media, info.name);
	FOR_EACH_SHOT_VALUE(ARCHIVE_VALUE)
#undef ARCHIVE_VALUE
	media.Require(info.m_nAmmoType >= 0 && info.m_nAmmoType <= AMMO_TOTAL, "kind of ammunition");
}

void CWeaponStd::Archive(CMedia& media) {
	CWeapon::Archive(media);
	media.ArchiveUnsigned(m_nFireMode);
	media.Archive(m_bFreshPress);
	f32 unused = 1000.0f;
	media.Archive(unused);
	media.Archive(m_fCurrentSpread);
	media.Archive(m_fSpreadVelocity);
	ArchiveGameSeconds(media, m_fBurstStartTime);
	media.ArchiveUnsigned(m_nSpreadFrame);
	media.Archive(m_fSpreadMultiplier);
	ArchiveGameSeconds(media, m_fAttackStartTime);
	media.ArchiveUnsigned(m_nFireModesCount);
	media.ArchiveUnsigned(m_nPendingFireMode);
	media.Archive(m_bAttackRequested);
	media.Archive(m_bReloadAfterModeChange);
	media.Archive(m_bForcedFire);
	const bool areModesGood = m_nFireModesCount >= 1 && m_nFireModesCount <= 2 && m_nFireMode >= 0 && m_nFireMode < 2 &&
	                          m_nPendingFireMode >= 0 && m_nPendingFireMode <= NO_FIRE_MODE &&
	                          (m_dwState != EWST_MODE_CHANGING || m_nPendingFireMode != NO_FIRE_MODE);
	if (!media.Require(areModesGood, "fire mode of a weapon")) {
		m_nFireModesCount = 1;
		m_nFireMode = EWM_PRIMARY;
		m_nPendingFireMode = NO_FIRE_MODE;
		return;
	}
	for (i32 mode = 0; mode < m_nFireModesCount; mode++) {
		ArchiveShotInfo(media, m_ShotInfo[mode]);
	}
	media.ArchiveUnsigned(m_nModeBeforeChange);
	ArchiveGameTime(media, m_nNextActionTimeMs);
	media.ArchiveUnsigned(m_nMeansOfDeath);
	media.Archive(m_bReloadCheckPending);
	media.Archive(m_fDeactivateStartDepth);
	ArchiveGameTime(media, m_nCriticalShotTime);
	ArchiveGameTime(media, m_nShotInCenterTime);
	ArchiveGameTime(media, m_nQuickRefireTime);
	media.Archive(m_bReleasedDuringRecharge);
	media.Archive(m_vLastAimDirection);
}

// --- Ammunition and modes

i32 CWeaponStd::GetOwnerAmmo(i32 type) {
	return m_pOwner ? m_pOwner->GetAmmo(type) : 0;
}

i32 CWeaponStd::GetClipAmmo() {
	return m_nFireMode < GetFireModesCount() ? GetOwnerAmmo(m_ShotInfo[m_nFireMode].m_nAmmoType) : 0;
}

f32 CWeaponStd::GetClipFilling() {
	if (m_nFireMode >= GetFireModesCount()) {
		return 0.0f;
	}
	const f32 most = std::min(f32(CLimits::GetMaxAmmo(m_ShotInfo[m_nFireMode].m_nAmmoType)), 3.0f * f32(m_nClipCapacity));
	return most > 0 ? f32(GetClipAmmo()) / most : 0.0f;
}

f32 CWeaponStd::GetAmmoFilling() {
	const i32 capacity = GetClipCapacity(-1);
	return capacity > 0 ? f32(GetAmmoCount(-1)) / f32(capacity) : 0.0f;
}

i32 CWeaponStd::GetAmmoType(i32 mode) {
	return mode == EWM_PRIMARY || mode == EWM_SECONDARY ? m_ShotInfo[mode].m_nAmmoType : i32(AMMO_TOTAL);
}

bool CWeaponStd::IsFireModeUsable(i32 mode) {
	if (mode < 1 || mode > GetFireModesCount()) {
		return false;
	}
	const TShotInfo& info = m_ShotInfo[mode - 1];
	return m_nClip + GetOwnerAmmo(info.m_nAmmoType) - info.m_nAmmoPerShot >= 0;
}

i32 CWeaponStd::GetHitEffect() {
	return EFX_BULLET_HIT;
}

i32 CWeaponStd::GetRicochetEffect() {
	return EFX_BULLET_RICOCHET;
}

// --- Events

constexpr EventTable<CWeaponStd> CWeaponStd::s_Events = {
	{ET_Fire, &CWeaponStd::EH_Fire},
};

// The animation has reached the shot. The animations that a shot itself plays send this too.
void CWeaponStd::EH_Fire(CEvent* event) {
	if (m_dwState == EWST_CHARGING) {
		m_bForcedFire = true;
	}
}
