#include "game/weapons/kinds/hands.h"

#include "game/weapons/weapon_parameters.h"

CWeaponHands::CWeaponHands(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_CUSTOM;
}

void CWeaponHands::ProcessParameters(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
}
