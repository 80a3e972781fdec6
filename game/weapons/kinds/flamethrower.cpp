#include "game/weapons/kinds/flamethrower.h"

#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

CWeaponPhenix::CWeaponPhenix(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_HEAVY;
}

void CWeaponPhenix::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fActivatingTime = m_fDeactivatingTime = 0.5f;
	m_fMaxDist = 15000.0f;
	m_nClipCapacity = 10;
	m_nFireModesCount = 1;
	m_fMoveMult = m_fJumpMult = m_fGravityMult = 1.0f;
	for (TShotInfo& shot : m_ShotInfo) {
		shot.m_fSpread = 0;
		shot.m_fKickYaw = 0;
		shot.m_fKickPitch = 0;
	}
	m_ShotInfo[EWM_PRIMARY].m_fReloadTime = 1.0f;
	m_ShotInfo[EWM_PRIMARY].m_nAmmoType = AMMO_PHENIX_FUEL;
	m_fSplashDamage = 50000.0f;
	m_fSplashRadius = 50000.0f;
	m_fFlameSpeed = 20000.0f;
}

void CWeaponPhenix::ProcessParameters(CWeaponParameters& parameters) {
	CWeapon::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChargeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpeedUp));
	parameters.Process(PARAMETER(m_fSplashDamage));
	parameters.Process(PARAMETER(m_fSplashRadius));
	parameters.Process(PARAMETER(m_nClipCapacity));
}

void CWeaponPhenix::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.Archive(m_fSplashDamage);
	media.Archive(m_fSplashRadius);
	media.Archive(m_fFlameSpeed);
	u32 unused = 100;
	media.Archive(unused);
}
