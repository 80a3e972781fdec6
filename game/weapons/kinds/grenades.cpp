#include "game/weapons/kinds/grenades.h"

#include "engine/client_records.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/weapons/limits.h"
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
	// The kind of grenade decides what flies, whatever the file says.
	i32 poolType = m_nPoolType;
	media.ArchiveUnsigned(poolType);
	media.Archive(m_bReleased);
	media.Archive(m_fExplosionRadius);
}

// --- Questions

f32 CWeaponGrenadeStd::GetClipFilling() {
	const i32 most = CLimits::GetMaxAmmo(GetAmmoType(m_nFireMode));
	return most > 0 ? f32(GetClipAmmo()) / f32(most) : 0.0f;
}

f32 CWeaponGrenadeStd::GetExplosionRadius() {
	if (g_pEffMgr) {
		m_fExplosionRadius = g_pEffMgr->GetEffectRadius(g_pEffMgr->GetEffectId(GetGrenadeExplosionName(GetWeaponId())));
	}
	return m_fExplosionRadius;
}

f32 CWeaponGrenadeStd::GetYawCorrection() {
	return m_dwState & (EWST_FIRING | EWST_RECHARGING | EWST_CHARGING) ? m_fYawCorrectAngle : 0.0f;
}

// Null for the throw, which plays an animation of its own.
const char* CWeaponGrenadeStd::GetAnimationName(i32 state) {
	const u32 asked = state == -1 ? m_dwState : u32(state);
	return asked == EWST_FIRING ? nullptr : CWeaponStd::GetAnimationName(state);
}

void CWeaponGrenadeStd::PlayAnimation(const char* name) {
	if (name) {
		CWeaponStd::PlayAnimation(name);
	}
}

i32 CWeaponGrenadeStd::GetOwnerAnimation(i32 normal) {
	static constexpr i32 THROWS = 9, HOLDS_READY = 16;
	switch (m_dwState) {
	case EWST_RELOADING:
	case EWST_RELOADING_INITIAL: return normal;
	case EWST_CHARGING: return HOLDS_READY;
	case EWST_FIRING:
	case EWST_RECHARGING: return THROWS;
	default: return CWeaponStd::GetOwnerAnimation(normal);
	}
}

// --- Throwing

void CWeaponGrenadeStd::RequestAttack() {
	CWeaponStd::RequestAttack();
	PlayAnimation("attack1");
}

void CWeaponGrenadeStd::DoFire(i32 mode, i32 count) {
	Launch(mode);
	m_fNextActionTime = GetGameMoment() + m_ShotInfo[mode].m_fShotTime;
	m_dwState = EWST_FIRING;
	m_bReleased = false;
	PlayAnimation("attack1_end");
}

// A dying owner drops the grenade at his feet.
void CWeaponGrenadeStd::Launch(i32 mode) {
	static constexpr f32 DROP_SPEED = 200;
	TGrenadeThrow launch{.poolType = m_nPoolType,
	                     .speed = m_pOwner->m_dwState & ESB_DYING ? DROP_SPEED : m_fSpeed,
	                     .lifeTime = m_fLifeTime,
	                     .weapon = GetWeaponId(),
	                     .splinters = GetSplinterParameters()};
	m_pOwner->GetAttackStartPosition(launch.position);
	m_pOwner->GetAimDirection(launch.direction);
	if (LaunchGrenade(m_pOwner, launch) != NO_ENTITY) {
		m_pOwner->AddAmmo(GetAmmoType(mode), -1);
	}
}

// While the button is held, the grenade stays in the hand.
bool CWeaponGrenadeStd::IsCharged(u32 previousButtons, u32 buttons, bool isOver) {
	m_bReleased |= (previousButtons & UB_FIRE) && !(buttons & UB_FIRE);
	return m_bForcedFire || (isOver && m_bReleased);
}

void CWeaponGrenadeStd::UpdateState(u32 previousButtons, u32 buttons) {
	if (m_dwState == EWST_RELOADING && IsActionOver()) {
		FinishAction();
	}
	if (m_dwState == EWST_OUTOFAMMO) {
		StartReload(); // the owner may have found another one
	}
	buttons &= ~u32(UB_RELOAD);
	if (m_pOwner->m_dwState & ESB_DYING) {
		buttons &= ~u32(ATTACK_BUTTONS | UB_KNIFE | UB_GRENADE);
	}
	if (m_dwState != EWST_FIRING) {
		CWeaponStd::UpdateState(previousButtons, buttons);
		return;
	}
	NoteButtons(previousButtons, buttons);
	if (IsActionOver()) {
		m_dwState = HasAmmo() ? EWST_READY : EWST_OUTOFAMMO;
		StartReload();
	}
}

// --- Taking the next grenade, and putting grenades away

void CWeaponGrenadeStd::StartReload() {
	if (GetClipAmmo() <= 0) {
		return;
	}
	if (m_nFireMode != EWM_PRIMARY) {
		m_bReloadAfterModeChange = true;
		SetFireMode(EWM_PRIMARY, false);
		return;
	}
	m_fNextActionTime = GetGameMoment() + m_ShotInfo[EWM_PRIMARY].m_fReloadTime;
	PlayAnimation("reload_full");
	m_dwState = EWST_RELOADING;
	m_fFov = m_pOwner->m_fFov;
	m_bAttackRequested = false;
}

void CWeaponGrenadeStd::Deactivate() {
	const bool isLowered = m_dwState == EWST_DEACTIVATING;
	m_bReleased = false;
	CWeaponStd::Deactivate();
	if (!isLowered && !HasAmmo()) {
		m_fNextActionTime = GetGameMoment(); // nothing to put away
	}
}

// --- M39, and the grenades of the big gun

CWeaponGrenadeM39::CWeaponGrenadeM39(CMonster* owner, bool hidden) : CWeaponGrenadeM39(owner, hidden, POOL_GRENADE_M39) {}

CWeaponBigGunGrenade::CWeaponBigGunGrenade(CMonster* owner, bool hidden) : CWeaponGrenadeM39(owner, hidden, POOL_GRENADE_BIGGUN) {}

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

CWeaponMolotov::CWeaponMolotov(CMonster* owner, bool hidden) : CWeaponGrenadeStd(owner, hidden, MOD_MOLOTOV, POOL_MOLOTOV) {}

void CWeaponMolotov::ResetParameters() {
	CWeaponGrenadeStd::ResetParameters();
	SetAmmoType(AMMO_MOLOTOV);
}
