#include "game/weapons/kinds/ithaca37.h"

#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

// No more than shots that can wait at once.
static constexpr i32 MOST_BULLETS = 1023;

CWeaponShotgun::CWeaponShotgun(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_RIFLE;
	m_nMeansOfDeath = meansOfDeath;
}

void CWeaponShotgun::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_nBulletsCount = 10;
}

void CWeaponShotgun::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponStd::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_nBulletsCount), 0, MOST_BULLETS);
}

void CWeaponShotgun::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.ArchiveUnsigned(m_nBulletsCount);
	media.Require(m_nBulletsCount >= 0 && m_nBulletsCount <= MOST_BULLETS, "number of pellets");
	media.Archive(m_nReloadStep);
}

void CWeaponIthaca37::ResetParameters() {
	CWeaponShotgun::ResetParameters();
	SetAmmoType(AMMO_ITHACA37);
	m_nClipCapacity = 8;
}
