#include "game/weapons/kinds/grenades.h"

#include "engine/stream/media.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/weapons/weapon_parameters.h"

CWeaponGrenadeStd::CWeaponGrenadeStd(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath, i32 poolType)
	: CWeaponStd(owner, hidden), m_nPoolType(poolType) {
	m_nWeaponSlot = EWS_GRENADE;
	m_nMeansOfDeath = meansOfDeath;
	m_bAINoise = false;
}

void CWeaponGrenadeStd::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fMaxDist = 50000.0f;
	m_fSpeed = 20000.0f;
	m_fGravityCoeff = 0.8f;
	m_fElasticCoeff = 0.45f;
	m_fAccel = 0;
	m_fLifeTime = 4.0f;
	m_fYawCorrectAngle = -10.0f;
	m_fMoveMult = 1.0f;
	m_fJumpMult = 0.92f;
	m_fGravityMult = 1.0f;
	SetSemiAutomatic();
	m_nFireModesCount = 1;
	m_nClipCapacity = m_nClip = 1;
	m_ShotInfo[EWM_PRIMARY].m_fBulletKick = 1000.0f;
}

void CWeaponGrenadeStd::ProcessParameters(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_fDeactDeep));
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_fSpeed));
	parameters.Process(PARAMETER(m_fGravityCoeff));
	parameters.Process(PARAMETER(m_fElasticCoeff));
	parameters.Process(PARAMETER(m_fAccel));
	parameters.Process(PARAMETER(m_fLifeTime));
	parameters.Process(PARAMETER(m_fYawCorrectAngle));
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fMoveMult));
	parameters.Process(PARAMETER(m_fJumpMult));
	parameters.Process(PARAMETER(m_fGravityMult));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChargeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fReloadTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fReloadTimeFull));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpeedUp));
}

void CWeaponGrenadeStd::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.Archive(m_fSpeed);
	media.Archive(m_fGravityCoeff);
	media.Archive(m_fElasticCoeff);
	media.Archive(m_fAccel);
	media.Archive(m_fLifeTime);
	media.Archive(m_fYawCorrectAngle);
	// The kind of grenade says what flies, whatever the file holds.
	i32 poolType = m_nPoolType;
	media.ArchiveUnsigned(poolType);
	media.Archive(m_bReleased);
	media.Archive(m_fExplosionRadius);
}

// --- M39, and what the big gun throws

CWeaponGrenadeM39::CWeaponGrenadeM39(CMonster* owner, bool hidden) : CWeaponGrenadeM39(owner, hidden, POOL_GRENADE_M39) {}

CWeaponBigGunGrenade::CWeaponBigGunGrenade(CMonster* owner, bool hidden)
	: CWeaponGrenadeM39(owner, hidden, POOL_GRENADE_BIGGUN) {}

void CWeaponGrenadeM39::ResetParameters() {
	CWeaponGrenadeStd::ResetParameters();
	SetAmmoType(AMMO_GRENADE_M39);
	m_SplinterParameters = {.m_nNumSplinters = 20,
	                        .m_fSplinterMinDamage = 5.0f,
	                        .m_fSplinterMaxDamage = 30.0f,
	                        .m_fFakeSplinterChance = 50.0f,
	                        .m_nMaxFakeSplinters = 40,
	                        .m_fFakeSplintersMaxDistance = 20000.0f};
}

void CWeaponGrenadeM39::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponGrenadeStd::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_SplinterParameters.m_nNumSplinters), 0, MOST_SPLINTERS);
	parameters.Process(PARAMETER(m_SplinterParameters.m_fSplinterMinDamage));
	parameters.Process(PARAMETER(m_SplinterParameters.m_fSplinterMaxDamage));
	parameters.Process(PARAMETER(m_SplinterParameters.m_fFakeSplinterChance));
	parameters.Process(PARAMETER(m_SplinterParameters.m_nMaxFakeSplinters), 0, MOST_SPLINTERS);
	parameters.Process(PARAMETER(m_SplinterParameters.m_fFakeSplintersMaxDistance));
}

void CWeaponGrenadeM39::Archive(CMedia& media) {
	CWeaponGrenadeStd::Archive(media);
	ArchiveSplinterParameters(m_SplinterParameters, media);
}

// --- Stun grenade and molotov

CWeaponGrenadeStun::CWeaponGrenadeStun(CMonster* owner, bool hidden)
	: CWeaponGrenadeStd(owner, hidden, MOD_GRENADE_STUN, POOL_GRENADE_STUN) {}

void CWeaponGrenadeStun::ResetParameters() {
	CWeaponGrenadeStd::ResetParameters();
	SetAmmoType(AMMO_GRENADE_STUN);
}

CWeaponMolotov::CWeaponMolotov(CMonster* owner, bool hidden)
	: CWeaponGrenadeStd(owner, hidden, MOD_MOLOTOV, POOL_MOLOTOV) {}

void CWeaponMolotov::ResetParameters() {
	CWeaponGrenadeStd::ResetParameters();
	SetAmmoType(AMMO_MOLOTOV);
}
