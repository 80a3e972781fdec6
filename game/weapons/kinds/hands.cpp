#include "game/weapons/kinds/hands.h"

#include "game/creatures/monster.h"
#include "game/weapons/weapon_parameters.h"

CWeaponHands::CWeaponHands(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_CUSTOM;
}

void CWeaponHands::ProcessParameters(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
}

// Hands are only raised and lowered.
void CWeaponHands::OnInput(u32 previousButtons, u32 buttons) {
	const bool isOver = IsActionOver() && m_pOwner;
	if (m_dwState == EWST_ACTIVATING) {
		m_vViewOffset.y = -GetShareLeft(m_fActivatingTime) * m_fDeactDeep;
		if (isOver) {
			OnActivated();
			m_dwState = EWST_READY;
		}
	} else if (m_dwState == EWST_DEACTIVATING) {
		m_vViewOffset.y = -(1 - GetShareLeft(m_fDeactivatingTime)) * m_fDeactDeep;
		if (isOver) {
			m_dwState = EWST_DEACTIVATED;
			OnDeactivated();
		}
	}
}

// --- The disguise

static constexpr const char* CLOTH_ITEM = "mec_cloth";

void CWeaponSpyCloth::OnActivated() {
	m_pOwner->AddGameItem(CLOTH_ITEM);
	m_pOwner->m_dwMonsterFlags |= MNF_SPY;
}

void CWeaponSpyCloth::OnDeactivated() {
	if (m_pOwner->HasGameItem(CLOTH_ITEM)) {
		m_pOwner->RemoveGameItem(CLOTH_ITEM);
	}
	m_pOwner->m_dwMonsterFlags &= ~u32(MNF_SPY);
}
