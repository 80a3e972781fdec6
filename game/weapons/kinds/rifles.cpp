#include "game/weapons/kinds/rifles.h"

#include "engine/client_effects.h"
#include "engine/stream/media.h"
#include "game/weapons/weapon_parameters.h"

CWeaponRifle::CWeaponRifle(CMonster* owner, bool hidden, const TGun& gun) : CWeaponStd(owner, hidden, gun) {
	m_nWeaponSlot = EWS_RIFLE;
}

void CWeaponRifle::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fDamage = 35.0f;
	m_fMaxDist = 2000000.0f;
	SetSemiAutomatic();
}

// --- B41

CWeaponB41::CWeaponB41(CMonster* owner, bool hidden) : CWeaponRifle(owner, hidden, {EWI_B41, MOD_B41, AMMO_B41, 4}) {
	m_nWeaponSlot = EWS_HEAVY;
}

void CWeaponB41::ResetParameters() {
	CWeaponRifle::ResetParameters();
	m_fSplashDamage = 0;
	m_fSplashRadius = 0;
}

void CWeaponB41::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponRifle::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fSplashDamage));
	parameters.Process(PARAMETER(m_fSplashRadius));
}

void CWeaponB41::Archive(CMedia& media) {
	CWeaponRifle::Archive(media);
	media.Archive(m_fSplashDamage);
	media.Archive(m_fSplashRadius);
}

i32 CWeaponB41::GetHitEffect() {
	return EFX_BULLET_HIT_B41;
}

i32 CWeaponB41::GetRicochetEffect() {
	return EFX_BULLET_RICOCHET_B41;
}
