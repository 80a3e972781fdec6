#include "game/weapons/kinds/pistols.h"

CWeaponPistol::CWeaponPistol(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_PISTOL;
	m_nMeansOfDeath = meansOfDeath;
}

void CWeaponPistol::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_nClipCapacity = m_nClip = 7;
	m_fDamage = 15.0f;
	m_fMaxDist = 500000.0f;
	SetSemiAutomatic();
}

void CWeaponWalter::ResetParameters() {
	CWeaponPistol::ResetParameters();
	SetAmmoType(AMMO_WALTER);
	m_nClipCapacity = 8;
}

void CWeaponLuger::ResetParameters() {
	CWeaponPistol::ResetParameters();
	SetAmmoType(AMMO_9MM);
}

void CWeaponColt::ResetParameters() {
	CWeaponPistol::ResetParameters();
	SetAmmoType(AMMO_COLT);
}
