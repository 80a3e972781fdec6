#include "game/weapons/kinds/melee.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/game_cvars.h"
#include "game/weapons/ammo_types.h"
#include "game/weapons/weapon_parameters.h"

CWeaponMelee::CWeaponMelee(CMonster* owner, bool hidden) : CWeapon(owner, hidden) {
	m_nWeaponSlot = EWS_MELEE;
	m_dwState = EWST_DEACTIVATED;
	m_vViewOffset.y = -m_fDeactDeep;
}

i32 CWeaponMelee::GetAmmoType(i32 mode) {
	return AMMO_TOTAL;
}

void CWeaponMelee::ResetParameters() {
	m_fMaxDist = 2000.0f;
	m_fDamageDist = 1000.0f;
	m_fDamage = 40.0f;
	m_fDmgSpanPrimary = 5.0f;
	m_fROFPrimary = 0.2f;
	m_fFireDelay = 0.1f;
	m_fKickPrimary = 1500.0f;
	m_fActivatingTime = 0.25f;
	m_fDeactivatingTime = 0.25f;
	m_fMoveMult = 1.0f;
	m_fJumpMult = 1.0f;
	m_fGravityMult = 1.0f;
	m_nFullShock = 0;
	m_bIsElectroShock = false;
}

void CWeaponMelee::ProcessParameters(CWeaponParameters& parameters) {
	CWeapon::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_fDamageDist));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_fDmgSpanPrimary));
	parameters.Process(PARAMETER(m_fROFPrimary));
	parameters.Process(PARAMETER(m_fFireDelay));
	parameters.Process(PARAMETER(m_fKickPrimary));
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fMoveMult));
	parameters.Process(PARAMETER(m_fJumpMult));
	parameters.Process(PARAMETER(m_fGravityMult));
	parameters.Process(PARAMETER(m_nFullShock));
	parameters.Process(PARAMETER(m_bIsElectroShock));
}

void CWeaponMelee::Archive(CMedia& media) {
	if (g_developer) {
		gm->DPrintf("CWeaponMelee::Archive");
	}
	media.Mark("CWeaponMelee");
	CWeapon::Archive(media);
	media.Archive(m_fDmgSpanPrimary);
	media.Archive(m_fKickPrimary);
	media.Archive(m_fROFPrimary);
	media.Archive(m_fDamageDist);
	media.Archive(m_fFireDelay);
	media.ArchiveUnsigned(m_nFullShock);
	media.Archive(m_bIsElectroShock);
}

void CWeaponMelee::OnInput(u32 previousButtons, u32 buttons) {
	Update();
}
