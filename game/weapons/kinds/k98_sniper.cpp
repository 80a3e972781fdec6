#include "game/weapons/kinds/k98_sniper.h"

#include "engine/stream/media.h"

// The steps after a shot through the scope.
enum AltShotStep : u32 { STEP_NONE, STEP_RECHARGING, STEP_LEAVING_SCOPE, STEP_WORKING_BOLT, STEP_RETURNING };

static constexpr const char* BOLT_ANIMATION = "alt_shot_part2";

void CWeaponK98Sniper::Archive(CMedia& media) {
	CWeaponK98::Archive(media);
	media.Archive(m_nAltShotStep);
}

void CWeaponK98Sniper::UpdateState(u32 previousButtons, u32 buttons) {
	if (m_dwState & (EWST_ACTIVATING | EWST_DEACTIVATING | EWST_DEACTIVATED)) {
		m_nAltShotStep = STEP_NONE;
	}
	if (UpdateBolt()) {
		CWeaponK98::UpdateState(previousButtons, buttons);
	}
}

// False while the rifle ignores orders.
bool CWeaponK98Sniper::UpdateBolt() {
	switch (m_nAltShotStep) {
	case STEP_NONE:
		if (m_nFireMode == EWM_SECONDARY && m_dwState == EWST_RECHARGING) {
			m_nAltShotStep = STEP_RECHARGING;
		}
		return true;
	case STEP_RECHARGING:
		if (IsActionOver()) {
			SetFireMode(EWM_PRIMARY, false);
			m_nAltShotStep = STEP_LEAVING_SCOPE;
		}
		return false;
	case STEP_LEAVING_SCOPE:
		if (m_nFireMode == EWM_PRIMARY) {
			m_nAltShotStep = STEP_WORKING_BOLT;
			PlayAnimation(BOLT_ANIMATION);
		}
		return true;
	case STEP_WORKING_BOLT:
		if (IsPlaying(BOLT_ANIMATION)) {
			return false;
		}
		if (GetAmmo() != 0) {
			SetFireMode(EWM_SECONDARY, false);
			m_nAltShotStep = m_nFireMode == EWM_SECONDARY ? STEP_NONE : STEP_RETURNING;
		} else {
			m_nAltShotStep = STEP_NONE;
			StartReload();
		}
		return true;
	case STEP_RETURNING:
		if (m_nFireMode == EWM_SECONDARY) {
			m_nAltShotStep = STEP_NONE;
		}
		return true;
	default:
		m_nAltShotStep = STEP_NONE; // from a damaged save
		return true;
	}
}
