#include "game/weapons/kinds/melee.h"

#include <cstring>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/creatures/monster.h"
#include "game/weapons/ammo_types.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon_parameters.h"

CWeaponMelee::CWeaponMelee(CMonster* owner, bool hidden) : CWeaponClipless(owner, hidden) {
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
	MarkClass(media, "CWeaponMelee");
	CWeapon::Archive(media);
	media.Archive(m_fDmgSpanPrimary);
	media.Archive(m_fKickPrimary);
	media.Archive(m_fROFPrimary);
	media.Archive(m_fDamageDist);
	media.Archive(m_fFireDelay);
	media.ArchiveUnsigned(m_nFullShock);
	media.Archive(m_bIsElectroShock);
}

void CWeaponMelee::ArchiveMoment(CMedia& media) {
	CWeaponClipless::ArchiveMoment(media);
	media.Archive(m_bAttackEnded);
	media.Archive(m_bStrikeRequested);
	media.Archive(m_bLongAttack);
	ArchiveGameTime(media, m_nSwingTime, true);
	media.Archive(m_vSwingStart);
	media.Archive(m_nStrikes);
	media.Archive(m_nStrikeTime);
	media.Archive(m_fStrikeMovement);
}

// --- What the AI asks

f32 CWeaponMelee::GetLongReach() const {
	return m_bLongAttack ? game_cfg_long_attack_mode_distance.Float() : 0.0f;
}

static bool IsAttackMode(i32 mode) {
	return mode >= 1 && mode <= 3;
}

f32 CWeaponMelee::GetAttackDuration(i32 mode) {
	return IsAttackMode(mode) && m_nStrikes ? f32(m_nStrikeTime) / f32(m_nStrikes) * 0.001f : 0.2f;
}

f32 CWeaponMelee::GetAttackMoveDistance(i32 mode) {
	return IsAttackMode(mode) && m_nStrikes ? m_fStrikeMovement / f32(m_nStrikes) : 0.0f;
}

bool CWeaponMelee::CanStartAttack(i32 mode) {
	return m_dwState & (EWST_READY | EWST_FIRING_INITIAL | EWST_FIRING | EWST_RECHARGING | EWST_CHARGING);
}

// --- Events: from its own model, or passed on from an actor's animation

constexpr EventTable<CWeaponMelee> CWeaponMelee::s_Events = {
	{ET_Fire, &CWeaponMelee::EH_Fire},
	{ET_StopAction, &CWeaponMelee::EH_StopAction},
};

void CWeaponMelee::EH_Fire(CEvent* event) {
	m_bStrikeRequested = true;
	if (event->args.count < 3 || std::strcmp(event->args.GetString(2), "continued") != 0) {
		m_bAttackEnded = true;
	}
}

// --- Put away and ready

void CWeaponMelee::PutAway() {
	PlayAnimation("default");
	m_dwState = EWST_DEACTIVATED;
}

void CWeaponMelee::ResetRuntimeState() {
	CWeapon::ResetRuntimeState();
	PutAway();
}

void CWeaponMelee::LoadAltAnimations(const char* parameterPath) {
	CWeapon::LoadAltAnimations(parameterPath);
	PutAway();
}

void CWeaponMelee::FinishAction() {
	m_bStrikeRequested = false;
	m_dwState = EWST_READY;
	PlayAnimation("default");
}

// --- A swing: the animation triggers the strike, and a pause follows

void CWeaponMelee::OnInput(u32 previousButtons, u32 buttons) {
	Update();
	const CEntity* target = m_nTarget.Get();
	m_bLongAttack = m_pOwner->m_dwType == ET_ACTOR && target && target->m_dwType == ET_PLAYER;
	const bool isPressed = buttons & (UB_FIRE | UB_MODE | UB_KNIFE);
	switch (m_dwState) {
	case EWST_READY:
		if (isPressed) {
			StartSwing();
		}
		break;
	case EWST_FIRING: UpdateSwing(isPressed); break;
	case EWST_RECHARGING: {
		const bool isOver = GetTimeLeft() < 0;
		if (m_bStrikeRequested) { // a soldier's animation may take longer than his swing
			Strike();
		}
		if (isPressed) {
			StartSwing();
		}
		if (isOver) {
			FinishAction();
		}
		break;
	}
	default: UpdateRaising(); break;
	}
}

void CWeaponMelee::StartSwing() {
	SetState(EWST_FIRING, m_fFireDelay);
	m_nSwingTime = GetGameTime();
	m_vSwingStart = m_pOwner->origin;
	m_bAttackEnded = false;
	m_bStrikeRequested = false;
}

void CWeaponMelee::UpdateSwing(bool isPressed) {
	if (m_bStrikeRequested) {
		Strike();
	}
	if (!isPressed && (m_bAttackEnded || GetTimeLeft() < 0)) {
		SetState(EWST_RECHARGING, m_fROFPrimary);
		m_bStrikeRequested = false;
	}
}

void CWeaponMelee::MeasureStrike() {
	static constexpr u32 TOO_LONG = 20000;
	const i64 passed = GetGameTime() - m_nSwingTime;
	if (m_nSwingTime != NEVER && passed < TOO_LONG) {
		m_fStrikeMovement += Distance(m_pOwner->origin, m_vSwingStart);
		m_nStrikeTime += passed;
		m_nStrikes++;
	}
	m_nSwingTime = NEVER;
}

// Damage between soldiers is low, so that their fights last a while.
f32 CWeaponMelee::RollDamage() {
	const f32 damage = m_fDamage + RandomSpan() * m_fDmgSpanPrimary;
	const CEntity* enemy = m_pOwner->m_dwType == ET_ACTOR ? m_pOwner->AIR_GetEnemyPtr() : nullptr;
	return enemy && enemy->m_dwType == ET_ACTOR ? damage * ai_weapon_melee_damage_factor.Float() : damage;
}

void CWeaponMelee::Strike() {
	MeasureStrike();
	TMeleeStrike strike{.damage = RollDamage(),
	                    .kickForce = m_fKickPrimary,
	                    .reach = m_fDamageDist + GetLongReach(),
	                    .meansOfDeath = MOD_MELEE,
	                    .effect = EFX_MELEE_HIT,
	                    .flags = ESF_FIREARM | (m_nFullShock != 0 ? u32(MLF_SHOCK_WAVE) : 0),
	                    .kick = m_CameraKickInfo.m_fKickFreq > 0 ? &m_CameraKickInfo : nullptr,
	                    .electroshock = m_bIsElectroShock};
	m_pOwner->GetMeleeOrigin(strike.start);
	m_pOwner->GetMeleeDirection(strike.direction);
	FireMeleeTrace(m_pOwner, strike);
	m_bStrikeRequested = false;
}
