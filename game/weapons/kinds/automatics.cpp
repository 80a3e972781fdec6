#include "game/weapons/kinds/automatics.h"

#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

CWeaponAutomatic::CWeaponAutomatic(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_MGUN;
	m_nMeansOfDeath = meansOfDeath;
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

void CWeaponMP40::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_9MM);
	m_nClipCapacity = 32;
}

void CWeaponStG44::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_STG44);
	m_fDamage = 125.0f;
	m_fMoveMult = 1.0f;
	m_fJumpMult = 0.92f;
	m_fGravityMult = 1.0f;
}

void CWeaponFG42::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_FG42);
}

void CWeaponPPSH::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_PPSH);
	m_nClipCapacity = 71;
}

void CWeaponThompson::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_THOMPSON);
	m_nClipCapacity = 32;
}

void CWeaponMG42::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_MG42);
}

void CWeaponMGDP::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_DEGTEREV);
	m_nClipCapacity = 32;
}

void CWeaponBigGun::ResetParameters() {
	CWeaponAutomatic::ResetParameters();
	SetAmmoType(AMMO_MG42);
}
