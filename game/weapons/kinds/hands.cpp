#include "game/weapons/kinds/hands.h"

#include "game/core/game_clock.h"
#include "game/weapons/weapon_parameters.h"

CWeaponHands::CWeaponHands(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_CUSTOM;
}

void CWeaponHands::ProcessParameters(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
}

// They are only raised and lowered.
void CWeaponHands::OnInput(u32 previousButtons, u32 buttons) {
	const bool isOver = IsActionOver() && m_pOwner;
	if (m_dwState == EWST_ACTIVATING) {
		m_vViewOffset.y = -GetShareLeft(m_fActivatingTime) * m_fDeactDeep;
		m_dwState = isOver ? EWST_READY : EWST_ACTIVATING;
	} else if (m_dwState == EWST_DEACTIVATING) {
		m_vViewOffset.y = -(1 - GetShareLeft(m_fDeactivatingTime)) * m_fDeactDeep;
		m_dwState = isOver ? EWST_DEACTIVATED : EWST_DEACTIVATING;
	}
}
