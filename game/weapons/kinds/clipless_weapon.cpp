#include "game/weapons/kinds/clipless_weapon.h"

#include "game/core/game_clock.h"

void CWeaponClipless::SetState(EWeaponState state, f32 seconds) {
	m_dwState = state;
	m_fNextActionTime = GetGameMoment() + seconds;
}

f32 CWeaponClipless::GetTimeLeft() const {
	return f32(m_fNextActionTime - GetGameMoment());
}

void CWeaponClipless::UpdateRaising() {
	const f32 timeLeft = GetTimeLeft();
	switch (m_dwState) {
	case EWST_ACTIVATING:
		if (timeLeft < 0) {
			FinishAction();
		} else {
			m_vViewOffset.y = m_fActivatingTime > 0 ? -timeLeft / m_fActivatingTime * m_fDeactDeep : 0.0f;
		}
		break;
	case EWST_DEACTIVATING:
		if (timeLeft < 0) {
			m_dwState = EWST_DEACTIVATED;
		} else {
			m_vViewOffset.y = m_fDeactivatingTime > 0 ? -(1 - timeLeft / m_fDeactivatingTime) * m_fDeactDeep : -m_fDeactDeep;
		}
		break;
	case EWST_DEACTIVATED: m_vViewOffset.y = -m_fDeactDeep; break;
	default: break;
	}
}
