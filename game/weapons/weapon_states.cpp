// The states of a standard weapon: it is raised and lowered, charged, fired and loaded, and changes its mode.
#include <algorithm>

#include "engine/client_records.h"
#include "game/core/alarm_types.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/effects/sound_cache.h"
#include "game/effects/sound_channels.h"
#include "game/weapons/standard_weapon.h"

static_assert((UB_FIRE | UB_MODE) == 0x3);

f32 CWeaponStd::GetShareLeft(f32 duration) const {
	return duration > 0 ? f32(m_fNextActionTime - GetGameMoment()) / duration : 0.0f;
}

// --- One call

void CWeaponStd::OnInput(u32 previousButtons, u32 buttons) {
	Update();
	UpdateState(previousButtons, buttons);
	UpdateSpread();
}

void CWeaponStd::NoteButtons(u32 previousButtons, u32 buttons) {
	m_nPressedButtons = buttons & ~previousButtons;
	m_nHeldButtons = buttons & previousButtons;
	if (m_dwState != EWST_RECHARGING) {
		m_fBurstStartTime = GetGameMoment();
	}
	if (!(buttons & ATTACK_BUTTONS)) {
		m_fAttackStartTime = 0;
	}
}

void CWeaponStd::UpdateState(u32 previousButtons, u32 buttons) {
	NoteButtons(previousButtons, buttons);
	const bool isOver = IsActionOver();
	switch (m_dwState) {
	case EWST_ACTIVATING: UpdateRaising(isOver); break;
	case EWST_DEACTIVATING: UpdateLowering(isOver); break;
	case EWST_DEACTIVATED: UpdateLowered(); break;
	case EWST_MODE_CHANGING: UpdateModeChange(isOver); break;
	case EWST_READY: UpdateReady(previousButtons, buttons); break;
	case EWST_OUTOFAMMO: UpdateOutOfAmmo(buttons); break;
	case EWST_RECHARGING: UpdateRecharging(previousButtons, buttons, isOver); break;
	case EWST_RELOADING: UpdateReloading(buttons, isOver); break;
	case EWST_CHARGING:
		if (IsCharged(previousButtons, buttons, isOver)) {
			Fire(m_nFireMode);
		}
		break;
	case EWST_FIRING_INITIAL:
	case EWST_FIRING:
	case EWST_FIRING_ALT_INITIAL:
	case EWST_FIRING_ALT:
	case EWST_JAMMED:
		if (isOver) {
			FinishAction();
		}
		break;
	default: break;
	}
}

// --- Raising and lowering

void CWeaponStd::Activate() {
	m_dwState = EWST_ACTIVATING;
	m_fNextActionTime = GetGameMoment() + m_fActivatingTime;
	m_bForcedFire = false;
	m_vViewOffset.y = -m_fDeactDeep;
	ResetFireState();
	m_bReloadCheckPending = true;
	m_bActionFinished = true;
	m_vLastAimDirection = {};
	if (m_pOwner) {
		m_pOwner->GetAimDirection(m_vLastAimDirection);
	}
}

void CWeaponStd::Deactivate() {
	if (m_dwState != EWST_DEACTIVATING) {
		m_fDeactivateStartDepth = m_vViewOffset.y;
		m_dwState = EWST_DEACTIVATING;
		m_fNextActionTime = GetGameMoment() + m_fDeactivatingTime;
	}
}

void CWeaponStd::UpdateRaising(bool isOver) {
	m_vViewOffset.y = std::min(-GetShareLeft(m_fActivatingTime) * m_fDeactDeep, 0.0f);
	if (isOver) {
		FinishAction();
	}
}

void CWeaponStd::UpdateLowering(bool isOver) {
	const f32 depth = m_fDeactivateStartDepth - (1 - GetShareLeft(m_fDeactivatingTime)) * m_fDeactDeep;
	if (isOver || depth < -m_fDeactDeep) {
		m_dwState = EWST_DEACTIVATED;
	}
	m_vViewOffset.y = std::min(depth, 0.0f);
}

void CWeaponStd::UpdateLowered() {
	m_vViewOffset.y = -m_fDeactDeep;
	if (m_nFireMode != EWM_PRIMARY) {
		LowSetFireMode(EWM_PRIMARY);
		m_dwState = EWST_DEACTIVATED;
	}
}

// --- The end of actions

void CWeaponStd::FinishAction() {
	m_bActionFinished = true;
	m_dwState = GetAmmoCount(-1) == 0 ? EWST_OUTOFAMMO : EWST_READY;
	PlayAnimation(GetAnimationName(-1));
}

void CWeaponStd::StopAction() {
	if (m_dwState == EWST_RELOADING) {
		CompleteReload();
	} else if (m_dwState == EWST_FIRING_INITIAL || m_dwState == EWST_FIRING_ALT_INITIAL || IsFiring()) {
		FinishAction();
	}
}

void CWeaponStd::ResetFireState() {
	m_fAttackStartTime = 0;
	m_nFireMode = EWM_PRIMARY;
	m_nModeBeforeChange = EWM_PRIMARY;
	m_bReloadAfterModeChange = false;
	m_fFov = m_pOwner->m_fFov;
	PlayAnimation(GetAnimationName(EWST_READY));
}

void CWeaponStd::ResetRuntimeState() {
	CWeapon::ResetRuntimeState();
	m_nFireMode = EWM_PRIMARY;
	m_fCurrentSpread = 0;
	m_fSpreadVelocity = 0;
	m_bAttackRequested = false;
	m_bReloadAfterModeChange = false;
	m_bForcedFire = true;
	m_bFreshPress = true;
}

// --- Waiting for the trigger

// A creature that takes up a weapon with an empty clip reloads it at once.
bool CWeaponStd::NeedsFirstReload() {
	return m_bReloadCheckPending && m_bAutoReload && GetAmmoCount(EWM_PRIMARY) == 0;
}

void CWeaponStd::ReloadOrStop() {
	if (m_bAutoReload) {
		StartReload();
	} else {
		m_dwState = EWST_OUTOFAMMO;
	}
}

void CWeaponStd::UpdateReady(u32 previousButtons, u32 buttons) {
	const u32 trigger = buttons & ATTACK_BUTTONS, previousTrigger = previousButtons & ATTACK_BUTTONS;
	if (NeedsFirstReload()) {
		m_bReloadCheckPending = false;
		StartReload();
		return;
	}
	if (trigger && !previousTrigger) {
		m_bFreshPress = true;
	}
	if (m_nPressedButtons & UB_RELOAD) {
		StartReload();
		return;
	}
	if (trigger != previousTrigger) {
		m_fAttackStartTime = GetGameMoment();
		if (trigger == UB_MODE) {
			AltAttackRequested();
			return;
		}
	}
	if (!(buttons & UB_FIRE) || !m_bFreshPress) {
		return;
	}
	if (GetAmmoCount(m_nFireMode) > 0) {
		RequestAttack();
	} else {
		ReloadOrStop();
	}
}

void CWeaponStd::UpdateOutOfAmmo(u32 buttons) {
	if (NeedsFirstReload()) {
		m_bReloadCheckPending = false;
		StartReload();
	} else if ((m_nPressedButtons & UB_RELOAD) || (m_bAutoReload && (buttons & (ATTACK_BUTTONS | UB_RELOAD)))) {
		StartReload();
	}
}

void CWeaponStd::RequestAttack() {
	if (!m_bAttackRequested) {
		m_fAttackStartTime = GetGameMoment();
		m_bAttackRequested = true;
	}
	if (m_nFireMode >= GetFireModesCount()) {
		return;
	}
	m_bActionFinished = false;
	const f32 chargeTime = m_ShotInfo[m_nFireMode].m_fChargeTime;
	if (chargeTime == 0) {
		Fire(m_nFireMode);
	} else {
		m_dwState = EWST_CHARGING;
		m_fNextActionTime = GetGameMoment() + chargeTime;
	}
}

bool CWeaponStd::IsQuickRefire(u32 previousButtons, u32 buttons) {
	const bool isHeld = buttons & ATTACK_BUTTONS;
	if (!m_bReleasedDuringRecharge && (previousButtons & ATTACK_BUTTONS) && !isHeld) {
		m_nQuickRefireTime = GetTimeIn(m_ShotInfo[m_nFireMode].m_fShotTimeQuick);
		m_bReleasedDuringRecharge = true;
		m_bFreshPress = true;
	}
	return m_bReleasedDuringRecharge && isHeld && m_nQuickRefireTime < GetGameTime();
}

// Runs after a shot until the next one is possible.
void CWeaponStd::UpdateRecharging(u32 previousButtons, u32 buttons, bool isOver) {
	if (m_nPressedButtons & UB_RELOAD) {
		StartReload();
		return;
	}
	if (!IsQuickRefire(previousButtons, buttons) && !isOver) {
		return;
	}
	m_nQuickRefireTime = NEVER;
	m_bReleasedDuringRecharge = false;
	if (GetAmmoCount(-1) == 0) {
		ReloadOrStop();
	} else if ((buttons & UB_FIRE) && m_bFreshPress) {
		RequestAttack();
	} else {
		FinishAction();
	}
}

bool CWeaponStd::CanStartAttack(i32 number) {
	const i32 mode = number - 1;
	if (mode < EWM_PRIMARY || mode >= GetFireModesCount() || GetAmmoCount(mode) <= 0) {
		return false;
	}
	if (m_ShotInfo[mode].m_nWaitForFireRequest != 0) {
		return m_dwState == EWST_READY;
	}
	const u32 firing = mode == EWM_PRIMARY ? EWST_FIRING_INITIAL | EWST_FIRING : EWST_FIRING_ALT_INITIAL | EWST_FIRING_ALT;
	return m_nFireMode == mode && (m_dwState & (EWST_READY | EWST_RECHARGING | EWST_CHARGING | firing));
}

// --- Loading

void CWeaponStd::StartReload() {
	if (m_nFireMode >= GetFireModesCount()) {
		return;
	}
	const i32 clip = GetAmmoCount(m_nFireMode);
	if (GetClipAmmo() < 1) {
		if (clip <= 0) {
			EndWithoutStock();
		}
		return;
	}
	if (clip == GetClipCapacity(m_nFireMode)) {
		FinishAction();
		return;
	}
	if (m_nFireMode != EWM_PRIMARY) {
		m_bReloadAfterModeChange = true;
		SetFireMode(EWM_PRIMARY, false);
		return;
	}
	const TShotInfo& info = m_ShotInfo[EWM_PRIMARY];
	m_dwState = EWST_RELOADING;
	m_fNextActionTime = GetGameMoment() + (clip == 0 ? info.m_fReloadTimeFull : info.m_fReloadTime);
	PlayAnimation(GetAnimationName(-1));
	m_fFov = m_pOwner->m_fFov;
	ReportNoise(eatReload);
	m_bAttackRequested = false;
}

// Nothing is loaded, and the owner carries nothing to load.
void CWeaponStd::EndWithoutStock() {
	m_dwState = EWST_OUTOFAMMO;
	if (m_nFireMode == EWM_PRIMARY) {
		FinishAction();
	} else {
		SetFireMode(EWM_PRIMARY, false);
	}
	if ((m_nPressedButtons & ATTACK_BUTTONS) && m_pOwner) {
		m_pOwner->PlaySound(CHAN_BODY, g_WeaponSoundCache.Precache("waves/weapons/sfx/sel_none"));
	}
}

void CWeaponStd::UpdateReloading(u32 buttons, bool isOver) {
	if (CanBreakReload() && (buttons & UB_KNIFE)) {
		FinishAction();
	} else if (isOver) {
		CompleteReload();
	}
}

void CWeaponStd::CompleteReload() {
	const i32 type = m_ShotInfo[m_nFireMode].m_nAmmoType;
	const i32 count = std::min(m_nClipCapacity - m_nClip, GetOwnerAmmo(type));
	m_nClip += count;
	m_pOwner->AddAmmo(type, -count);
	m_dwState = EWST_READY;
	FinishAction();
}

// --- Fire modes

void CWeaponStd::AltAttackRequested() {
	NextFireMode();
	m_bFreshPress = false;
}

void CWeaponStd::NextFireMode() {
	const i32 count = GetFireModesCount();
	for (i32 step = 1; step <= count; step++) {
		const i32 mode = (m_nFireMode + step) % count;
		if (IsFireModeIndexUsable(mode)) {
			if (mode != m_nFireMode) {
				SetFireMode(mode, true);
			}
			return;
		}
	}
}

void CWeaponStd::SetFireMode(i32 mode, bool requested) {
	if (mode != EWM_PRIMARY && mode != EWM_SECONDARY) {
		return;
	}
	m_nModeBeforeChange = requested ? mode : m_nFireMode;
	m_dwState = EWST_MODE_CHANGING;
	m_nPendingFireMode = mode;
	m_fNextActionTime = GetGameMoment() + m_ShotInfo[m_nFireMode].m_fChangeModeTime;
	PlayAnimation(GetAnimationName(-1));
}

// The view zooms in on the way to the second mode, and out on the way back.
void CWeaponStd::UpdateModeChange(bool isOver) {
	f32 zoom = std::clamp(GetShareLeft(m_ShotInfo[m_nFireMode].m_fChangeModeTime), 0.0f, 1.0f);
	if (m_nFireMode == EWM_PRIMARY) {
		zoom = 1 - zoom;
	}
	m_fFov = m_pOwner->m_fFov + zoom * (m_fZoomFOV - m_pOwner->m_fFov);
	if (!isOver) {
		return;
	}
	LowSetFireMode(m_nPendingFireMode);
	m_nPendingFireMode = NO_FIRE_MODE;
	if (m_bReloadAfterModeChange) {
		StartReload();
		m_bReloadAfterModeChange = false;
	} else if (m_nFireMode != m_nModeBeforeChange && GetAmmoCount(m_nFireMode) == 0) {
		ReloadOrStop();
	}
}

void CWeaponStd::LowSetFireMode(i32 mode) {
	m_nFireMode = mode;
	UpdateReadyState();
	PlayAnimation(GetAnimationName(-1));
	m_fFov = mode == EWM_SECONDARY ? m_fZoomFOV : m_pOwner->m_fFov;
}

void CWeaponStd::UpdateReadyState() {
	if (m_nFireMode >= GetFireModesCount()) {
		m_dwState = EWST_NOT_READY;
	} else {
		m_dwState = GetAmmoCount(-1) == 0 ? EWST_OUTOFAMMO : EWST_READY;
	}
}
