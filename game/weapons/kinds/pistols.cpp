#include "game/weapons/kinds/pistols.h"

CWeaponPistol::CWeaponPistol(CMonster* owner, bool hidden, const TGun& gun) : CWeaponStd(owner, hidden, gun) {
	m_nWeaponSlot = EWS_PISTOL;
}

void CWeaponPistol::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fDamage = 15.0f;
	m_fMaxDist = 500000.0f;
	SetSemiAutomatic();
}
