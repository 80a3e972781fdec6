#include "game/weapons/kinds/rocket_launchers.h"

#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

CWeaponPanzershrek::CWeaponPanzershrek(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_HEAVY;
}

void CWeaponPanzershrek::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_nClipCapacity = m_nClip = 1;
	m_nFireModesCount = 1;
	m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest = 1;
	m_ShotInfo[EWM_PRIMARY].m_nAmmoType = AMMO_PANZERSHREK_SHELL;
	m_fSpeed = 36000.0f;
	m_fSplashDamage = 115.0f;
	m_fSplashRadius = 5000.0f;
	m_fGravityCoeff = 0.3f;
	m_fAccel = 1.2f;
}

void CWeaponPanzershrek::ProcessParameters(CWeaponParameters& parameters) {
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
	ProcessKickTimes(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChangeModeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpeedUp));
	parameters.Process(PARAMETER(m_fSpeed));
	parameters.Process(PARAMETER(m_fSplashDamage));
	parameters.Process(PARAMETER(m_fSplashRadius));
	parameters.Process(PARAMETER(m_fGravityCoeff));
	parameters.Process(PARAMETER(m_fAccel));
}

void CWeaponPanzershrek::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.Archive(m_fSpeed);
	media.Archive(m_fSplashDamage);
	media.Archive(m_fSplashRadius);
	media.Archive(m_fGravityCoeff);
	media.Archive(m_fAccel);
}

void CWeaponBallLightning::ResetParameters() {
	CWeaponPanzershrek::ResetParameters();
	m_fAngleSpeed = 150.0f;
}

void CWeaponBallLightning::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponPanzershrek::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest));
	parameters.Process(PARAMETER(m_fAngleSpeed));
}

void CWeaponBallLightning::Archive(CMedia& media) {
	CWeaponPanzershrek::Archive(media);
	media.Archive(m_fAngleSpeed);
}
