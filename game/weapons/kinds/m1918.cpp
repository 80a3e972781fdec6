#include "game/weapons/kinds/m1918.h"

#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

void CWeaponM1918::ResetParameters() {
	CWeaponRifle::ResetParameters();
	SetAmmoType(AMMO_M1918);
	m_nClipCapacity = 20;
	m_nBurstShots = 0;
	m_fDelayBeforeRepeatFire = 1.0f;
}

void CWeaponM1918::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponRifle::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fDelayBeforeRepeatFire));
}

void CWeaponM1918::Archive(CMedia& media) {
	CWeaponRifle::Archive(media);
	media.Archive(m_nBurstShots);
	media.Archive(m_fDelayBeforeRepeatFire);
	media.Archive(m_fRepeatFireTime);
}
