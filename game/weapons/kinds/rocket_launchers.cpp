#include "game/weapons/kinds/rocket_launchers.h"

#include <algorithm>
#include <cfloat>

#include "engine/client_effects.h"
#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/weapon_parameters.h"

CWeaponPanzershrek::CWeaponPanzershrek(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_HEAVY;
}

void CWeaponPanzershrek::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_nClipCapacity = m_nClip = 1;
	m_nFireModesCount = 1;
	m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest = 1;
	m_ShotInfo[EWM_PRIMARY].m_nAmmoType = AMMO_PANZERSHREK_SHELL;
	m_fSpeed = 36000.0f;
	m_fSplashDamage = 115.0f;
	m_fSplashRadius = 5000.0f;
	m_fGravityCoeff = 0.3f;
	m_fAccel = 1.2f;
}

void CWeaponPanzershrek::ProcessParameters(CWeaponParameters& parameters) {
	ProcessHeavyWeapon(parameters, false);
	parameters.Process(PARAMETER(m_fSpeed));
	parameters.Process(PARAMETER(m_fSplashDamage));
	parameters.Process(PARAMETER(m_fSplashRadius));
	parameters.Process(PARAMETER(m_fGravityCoeff));
	parameters.Process(PARAMETER(m_fAccel));
}

void CWeaponPanzershrek::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.Archive(m_fSpeed);
	media.Archive(m_fSplashDamage);
	media.Archive(m_fSplashRadius);
	media.Archive(m_fGravityCoeff);
	media.Archive(m_fAccel);
}

// --- Shooting

f32 CWeaponPanzershrek::GetProjectileGravity(i32 mode) {
	return m_fGravityCoeff * sv_level_gravity.Float();
}

const char* CWeaponPanzershrek::GetAnimationName(i32 state) {
	static constexpr u32 SHOTS = EWST_FIRING_INITIAL | EWST_FIRING | EWST_FIRING_ALT_INITIAL | EWST_FIRING_ALT;
	const u32 asked = state == -1 ? m_dwState : u32(state);
	return asked & SHOTS ? "attack1" : CWeaponStd::GetAnimationName(state);
}

void CWeaponPanzershrek::Deactivate() {
	CWeaponStd::Deactivate();
	m_fDeactivateStartDepth = 0;
	if (m_pOwner) {
		m_pOwner->PlaySound(CHAN_WEAPON, -1);
	}
}

TRocketLaunch CWeaponPanzershrek::GetLaunch(const QVec3& start, const QVec3& direction) const {
	const f32 kick = m_ShotInfo[EWM_PRIMARY].m_fBulletKick;
	return {.kind = EPK_ROCKET,
	        .position = start,
	        .direction = direction,
	        .speed = m_fSpeed,
	        .acceleration = m_fAccel,
	        .gravityFactor = m_fGravityCoeff,
	        .damage = m_fDamage,
	        .splashDamage = m_fSplashDamage,
	        .splashRadius = m_fSplashRadius,
	        .kick = kick,
	        .secondKick = kick,
	        .maxDistance = m_fMaxDist,
	        .meansOfDeath = MOD_ROCKET,
	        .splashMeansOfDeath = MOD_ROCKET_SPLASH};
}

i32 CWeaponPanzershrek::Launch(const QVec3& start, const QVec3& direction) {
	return FireRocket(m_pOwner, GetLaunch(start, direction));
}

void CWeaponPanzershrek::DoFire(i32 mode, i32 count) {
	static constexpr f32 LONGEST_SHOT_TIME = 2.5f;
	QVec3 start, direction;
	m_pOwner->GetAttackStartPosition(start);
	m_pOwner->GetAimDirection(direction);
	m_pOwner->SendEffect(ENTITY_FX_ROCKET_FIRE, -1);
	Launch(start, direction);
	CLuaScript::OnShoting(m_pOwner->dwNumber, GetWeaponId(), m_fDamage);
	m_fNextActionTime = GetGameMoment() + std::min(m_ShotInfo[EWM_PRIMARY].m_fShotTime, LONGEST_SHOT_TIME);
	m_dwState = EWST_FIRING;
}

// It reloads by itself after each shot.
void CWeaponPanzershrek::UpdateState(u32 previousButtons, u32 buttons) {
	static constexpr u32 SILENT =
		EWST_READY | EWST_ACTIVATING | EWST_DEACTIVATING | EWST_DEACTIVATED | EWST_RELOADING | EWST_MODE_CHANGING | EWST_JAMMED;
	if (m_dwState == EWST_FIRING) {
		if (IsActionOver()) {
			m_dwState = m_nClip != 0 ? EWST_READY : EWST_OUTOFAMMO;
		}
	} else if (m_dwState == EWST_OUTOFAMMO) {
		if (GetClipAmmo() > 0) {
			StartReload();
		}
	} else {
		if (m_dwState & SILENT) {
			m_pOwner->SetLoopTimer(GetNextActionTime());
		}
		CWeaponStd::UpdateState(previousButtons, buttons);
	}
}

// --- Ball lightnings

void CWeaponBallLightning::ResetParameters() {
	CWeaponPanzershrek::ResetParameters();
	m_fAngleSpeed = 150.0f;
}

void CWeaponBallLightning::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponPanzershrek::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest));
	parameters.Process(PARAMETER(m_fAngleSpeed));
}

void CWeaponBallLightning::Archive(CMedia& media) {
	CWeaponPanzershrek::Archive(media);
	media.Archive(m_fAngleSpeed);
}

// Starts as a rocket, which is changed before it flies.
i32 CWeaponBallLightning::Launch(const QVec3& start, const QVec3& direction) {
	static constexpr u32 ROCKET_FLAGS = EF_FX_CODE_MASK | 1u << 11 | 1u << 24 | 1u << 30;
	TRocketLaunch launch = GetLaunch(start, direction);
	launch.kind = EPK_HOMING;
	launch.turnSpeed = m_fAngleSpeed;
	launch.meansOfDeath = launch.splashMeansOfDeath = MOD_BALL_LIGHTNING;
	const i32 index = FireRocket(m_pOwner, launch);
	auto* ball = static_cast<CProjectile*>(g_pEM->GetEntityAt(index));
	if (!ball) {
		return NO_ENTITY;
	}
	TShortString model;
	model.Set("mifs/sfx/sfx_wpn_ball_lightning.mif");
	ball->RunInitServer(model);
	g_pEM->UnlinkFromRoomLists(ball);
	ball->dwFlags &= ~ROCKET_FLAGS;
	ball->m_nTarget = m_nTarget;
	ball->m_nExplosionEffect = g_pEffMgr ? g_pEffMgr->GetEffectId("lighting_boom") : -1;
	ball->m_fTimer = FLT_MAX; // it isn't limited by time
	if (g_pEffMgr) {
		g_pEffMgr->CreateEffect(g_pEffMgr->GetEffectId("globe_lighting"), ball);
	}
	g_pEM->LinkToRooms(ball);
	return index;
}
