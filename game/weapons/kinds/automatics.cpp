#include "game/weapons/kinds/automatics.h"

#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

CWeaponAutomatic::CWeaponAutomatic(CMonster* owner, bool hidden, const TGun& gun) : CWeaponStd(owner, hidden, gun) {
	m_nWeaponSlot = EWS_MGUN;
}

void CWeaponAutomatic::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fScareMinDistance = 6000.0f;
	m_fScareDistance = 2000.0f;
	m_fScareSpreadRadius = 1000.0f;
	m_nScareChance = 100;
}

void CWeaponAutomatic::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponStd::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fScareMinDistance));
	parameters.Process(PARAMETER(m_fScareDistance));
	parameters.Process(PARAMETER(m_fScareSpreadRadius));
	parameters.Process(PARAMETER(m_nScareChance));
}

void CWeaponAutomatic::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.Archive(m_fScareMinDistance);
	media.Archive(m_fScareDistance);
	media.Archive(m_fScareSpreadRadius);
	media.ArchiveUnsigned(m_nScareChance);
}

void CWeaponStG44::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	m_fDamage = 125.0f;
	m_fMoveMult = 1.0f;
	m_fJumpMult = 0.92f;
	m_fGravityMult = 1.0f;
}
