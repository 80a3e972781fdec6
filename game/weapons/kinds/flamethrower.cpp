#include "game/weapons/kinds/flamethrower.h"

#include <algorithm>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/stream/media.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/limits.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon_parameters.h"

CWeaponPhenix::CWeaponPhenix(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_HEAVY;
}

void CWeaponPhenix::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fActivatingTime = m_fDeactivatingTime = 0.5f;
	m_fMaxDist = 15000.0f;
	m_nClipCapacity = 10;
	m_nFireModesCount = 1;
	m_fMoveMult = m_fJumpMult = m_fGravityMult = 1.0f;
	for (TShotInfo& shot : m_ShotInfo) {
		shot.m_fSpread = 0;
		shot.m_fKickYaw = 0;
		shot.m_fKickPitch = 0;
	}
	m_ShotInfo[EWM_PRIMARY].m_fReloadTime = 1.0f;
	m_ShotInfo[EWM_PRIMARY].m_nAmmoType = AMMO_PHENIX_FUEL;
	m_fSplashDamage = 50000.0f;
	m_fSplashRadius = 50000.0f;
	m_fFlameSpeed = 20000.0f;
}

void CWeaponPhenix::ProcessParameters(CWeaponParameters& parameters) {
	CWeapon::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChargeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpeedUp));
	parameters.Process(PARAMETER(m_fSplashDamage));
	parameters.Process(PARAMETER(m_fSplashRadius));
	parameters.Process(PARAMETER(m_nClipCapacity));
}

void CWeaponPhenix::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.Archive(m_fSplashDamage);
	media.Archive(m_fSplashRadius);
	media.Archive(m_fFlameSpeed);
	u32 unused = 100;
	media.Archive(unused);
}

// --- Burning

bool CWeaponPhenix::ProcessEvent(CEvent* event, bool keep) {
	if (event->id == ET_Loopsound && m_dwState == EWST_DEACTIVATED) {
		if (!keep) {
			event->Delete();
		}
		return true; // the weapon makes no sound when it is put away
	}
	return CWeapon::ProcessEvent(event, keep);
}

const char* CWeaponPhenix::GetAnimationName(i32 state) {
	const u32 asked = state == -1 ? m_dwState : u32(state);
	return asked == EWST_FIRING || asked == EWST_FIRING_ALT ? "burst_loop" : "default";
}

void CWeaponPhenix::OnInput(u32 previousButtons, u32 buttons) {
	const bool wasPutAway = m_dwState == EWST_DEACTIVATED;
	CWeaponStd::OnInput(previousButtons, buttons);
	if (m_dwState == EWST_RECHARGING && GetClipAmmo() <= 0) {
		FinishAction();
	}
	if (!wasPutAway && m_dwState == EWST_DEACTIVATED) {
		m_pOwner->SetLoopTimer({});
	}
}

// Shoots a single flame, however much fuel has burnt since the last one.
void CWeaponPhenix::Fire(i32 mode) {
	if (mode != EWM_PRIMARY && mode != EWM_SECONDARY) {
		return;
	}
	const TShotInfo& info = m_ShotInfo[mode];
	const i32 count = std::min(CountShots(info), GetOwnerAmmo(info.m_nAmmoType));
	if (count <= 0) {
		return;
	}
	if (m_bAINoise) {
		ReportNoise(eatShots);
	}
	StartShotCycle(mode);
	DoFire(mode, count);
	m_pOwner->AddAmmo(info.m_nAmmoType, -count);
	EndVolley();
}

void CWeaponPhenix::DoFire(i32 mode, i32 count) {
	static constexpr i32 FLAME_KIND = 3;
	TFlameLaunch flame{.kind = FLAME_KIND,
	                   .speed = m_fFlameSpeed,
	                   .damage = m_fDamage,
	                   .splashDamage = m_fSplashDamage,
	                   .splashRadius = m_fSplashRadius,
	                   .kick = m_ShotInfo[mode].m_fBulletKick,
	                   .meansOfDeath = MOD_FLAMETHROWER,
	                   .splashMeansOfDeath = MOD_FLAMETHROWER};
	m_pOwner->GetAttackStartPosition(flame.position);
	m_pOwner->GetAimDirection(flame.direction);
	FireFlameChunk(m_pOwner, flame);
	m_pOwner->SendEffect(ENTITY_FX_FLAME_FIRE, -1);
}

// --- Fuel

void CWeaponPhenix::FillStatusRecord(TWeaponStatusRecord& record) {
	CWeaponStd::FillStatusRecord(record);
	record.ammo = record.clip = GetClipAmmo();
}

// For an item that doesn't name an amount: at least half the capacity.
static i32 GetDefaultAmount(i32 capacity) {
	const i32 half = capacity / 2;
	return RandomBetween(half, capacity - 1);
}

bool CWeaponPhenix::GiveItemAmmo(CAIItemInfo& item, CEntity* receiver, i32 part) {
	i32 amount = item.GetValue(part);
	if (amount == 0) {
		return true;
	}
	if (amount < 0) {
		amount = GetDefaultAmount(m_nClipCapacity);
	}
	const i32 type = GetAmmoType(EWM_PRIMARY);
	amount = std::min(amount, CLimits::GetMaxAmmo(type) - receiver->GetAmmo(type));
	if (amount <= 0) {
		return false;
	}
	receiver->AddAmmo(type, amount);
	return true;
}
