#include "game/weapons/kinds/medikit.h"

#include "engine/client_records.h"
#include "engine/stream/media.h"
#include "game/creatures/monster.h"
#include "game/weapons/ammo_types.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon_parameters.h"

CWeaponMedikit::CWeaponMedikit(CMonster* owner) : CWeaponClipless(owner, true) {
	m_nWeaponSlot = EWS_CUSTOM;
}

// --- Parameters and saved games

void CWeaponMedikit::ResetParameters() {
	m_fMaxDist = 250000.0f;
	m_fDamage = 4.0f;
	m_fShotTime = 2.7f;
	m_fReloadTime = 2.5f;
	m_fRechargeTime = 1.2f;
	m_fHealthPerAmpule = 35.0f;
	m_fActivatingTime = 0.1f;
	m_fDeactivatingTime = 1.5f;
	m_fMoveMult = 0.5f;
	m_fJumpMult = 0.8f;
	m_fGravityMult = 1.0f;
}

void CWeaponMedikit::ProcessParameters(CWeaponParameters& parameters) {
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_fShotTime));
	parameters.Process(PARAMETER(m_fReloadTime));
	parameters.Process(PARAMETER(m_fRechargeTime));
	parameters.Process(PARAMETER(m_fHealthPerAmpule));
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fMoveMult));
	parameters.Process(PARAMETER(m_fJumpMult));
	parameters.Process(PARAMETER(m_fGravityMult));
}

void CWeaponMedikit::LoadAltAnimations(const char* parameterPath) {
	m_nClip = -1;
	CWeapon::LoadAltAnimations(parameterPath);
	PlayAnimation("default");
	m_dwState = EWST_DEACTIVATED;
	m_vViewOffset.y = -m_fDeactDeep;
}

void CWeaponMedikit::Archive(CMedia& media) {
	MarkClass(media, "CWeaponMedikit");
	CWeapon::Archive(media);
	media.Archive(m_fShotTime);
	media.Archive(m_fReloadTime);
	media.Archive(m_fRechargeTime);
	media.Archive(m_fHealthPerAmpule);
	media.Archive(m_nHealPhase);
}

// --- Ampules

i32 CWeaponMedikit::GetAmmoType(i32 mode) {
	return AMMO_AMPULES;
}

i32 CWeaponMedikit::GetClipAmmo() {
	return m_pOwner->GetAmmo(AMMO_AMPULES);
}

f32 CWeaponMedikit::GetClipFilling() {
	const i32 most = CLimits::GetMaxAmmo(AMMO_AMPULES);
	return most > 0 ? f32(GetClipAmmo()) / f32(most) : 0.0f;
}

// --- Use

constexpr EventTable<CWeaponMedikit> CWeaponMedikit::s_Events = {
	{ET_Fire, &CWeaponMedikit::EH_Fire},
};

void CWeaponMedikit::OnInput(u32 previousButtons, u32 buttons) {
	Update();
	const bool isOver = GetTimeLeft() < 0;
	switch (m_dwState) {
	case EWST_FIRING:
		if (m_nHealPhase == HEAL_DUE) {
			Heal();
		}
		if (isOver) {
			if (m_nHealPhase != HEAL_DONE) {
				Heal();
			}
			SetState(EWST_RECHARGING, m_fRechargeTime);
			PlayAnimation("recharge");
		}
		break;
	case EWST_READY:
		if (buttons & ~previousButtons & UB_FIRE) {
			StartUse();
		}
		break;
	case EWST_RECHARGING:
		if (isOver) {
			FinishAction();
		}
		break;
	default: UpdateRaising(); break;
	}
}

f32 CWeaponMedikit::GetLostHealth() {
	return m_pOwner->GetMaxHealth() - m_pOwner->m_fHealth;
}

static constexpr f32 SCRATCH = 0.1f; // too little to use an ampule for

void CWeaponMedikit::StartUse() {
	if (GetClipAmmo() == 0 || GetLostHealth() < SCRATCH) {
		FinishAction();
		return;
	}
	SetState(EWST_FIRING, m_fShotTime);
	PlayAnimation("attack1");
	m_bActionFinished = false;
	m_nHealPhase = HEAL_STARTED;
}

void CWeaponMedikit::Heal() {
	const f32 lost = GetLostHealth(), most = m_pOwner->GetMaxHealth();
	if (lost < SCRATCH) {
		FinishAction();
		return;
	}
	const f32 health = m_pOwner->m_fHealth + lost / most * m_fHealthPerAmpule;
	m_pOwner->AddAmmo(AMMO_AMPULES, -1);
	m_pOwner->m_fHealth = most - health < 1 ? most : health;
	m_nHealPhase = HEAL_DONE;
	m_bActionFinished = true;
}

void CWeaponMedikit::FinishAction() {
	m_bActionFinished = true;
	m_dwState = GetClipAmmo() != 0 ? EWST_READY : EWST_OUTOFAMMO;
	PlayAnimation("default");
}
