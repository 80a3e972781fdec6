#include "game/weapons/weapon.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/client_records.h"
#include "engine/game_import.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"
#include "game/effects/sound_cache.h"
#include "game/effects/sound_channels.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/weapon_manager.h"

const char* GetWeaponStateName(u32 state) {
	static constexpr const char* NAMES[] = {"READY",          "ACTIVATING", "DEACTIVATING",       "DEACTIVATED", "DROPPING",
	                                        "FIRING_INITIAL", "FIRING",     "FIRING_ALT_INITIAL", "FIRING_ALT",  "STUCK",
	                                        "RECHARGING",     "RELOADING",  "RELOADING_INITIAL",  "OUTOFAMMO",   "NOT_READY",
	                                        "MODE_CHANGING",  "CHARGING"};
	for (u32 i = 0; i < std::size(NAMES); i++) {
		if (state == 1u << i) {
			return NAMES[i];
		}
	}
	return "_UNKNOW_STATE_";
}

const char* GetGrenadeExplosionName(i32 weapon) {
	switch (weapon) {
	case EWI_GRENADE_M39:
	case EWI_BIGGUN_GRENADE: return "grenade_explode";
	case EWI_GRENADE_STUN: return "explode_stun_grenade";
	case EWI_MOLOTOV: return "explode_molotov";
	default: return "";
	}
}

// --- Construction and values

CWeapon::CWeapon(CMonster* owner, bool hidden)
	: m_pOwner(owner), m_bHidden(hidden), m_fFov(owner ? owner->m_fFov : 90.0f), m_fNextJamCheck(GetGameMoment()) {}

CWeapon::~CWeapon() {
	if (m_pModel && m_pModel->GetAnimState(0) == &m_Animation) {
		m_pModel->SetAnimState(nullptr, 0);
	}
}

void CWeapon::Initialize(const char* parameterPath) {
	g_pWeaponMgr->PrecacheWeaponModels(GetWeaponId());
	m_nModel = g_pWeaponMgr->GetModelIndex(GetWeaponId());
	m_pModel = m_nModel != -1 ? gm->pWorld->GetModel(m_nModel) : nullptr;
	m_dwState = EWST_DEACTIVATED;
	m_vViewOffset.y = -m_fDeactDeep;
	PlayAnimation(GetAnimationName(i32(m_dwState)));
	LoadAltAnimations(parameterPath);
}

void CWeapon::ResetParameters() {
	m_CameraKickInfo = {};
	m_fDeactDeep = 1000.0f;
	m_vBaseOffset = {};
	CWeapon::ResetRuntimeState();
}

// Values from the parameter file stay: an owner who picks the weapon up or comes back to life doesn't read it again.
void CWeapon::ResetRuntimeState() {
	m_dwState = EWST_READY;
	m_nClip = m_nClipCapacity;
}

void CWeapon::OnParametersLoaded() {
	if (m_nClipCapacity != 0) {
		m_nClip = m_nClipCapacity;
	}
}

bool CWeapon::IsSwitchComplete() {
	const u32 state = GetState();
	return state != EWST_ACTIVATING && state != EWST_DEACTIVATING && state != EWST_JAMMED;
}

void CWeapon::FillStatusRecord(TWeaponStatusRecord& record) {
	record = {};
	record.visible = !m_bHidden;
	record.viewOffset = m_vViewOffset;
	record.model = m_nModel;
	record.animation = m_Animation;
	record.status = m_nStatus;
	record.weapon = GetWeaponId();
	record.ammoType = GetAmmoType(EWM_PRIMARY);
	record.spread = GetSpread();
	record.ammo = GetAmmo();
	record.clip = GetClipAmmo();
}

// --- A frame

void CWeapon::BindModel() {
	if (m_pModel && m_pModel->GetAnimState(0) != &m_Animation) {
		m_pModel->SetAnimState(&m_Animation, 0);
	}
}

void CWeapon::PlayAnimation(const char* name) {
	if (m_bHidden || !m_pModel) {
		return;
	}
	BindModel();
	m_pModel->StartAnimation(name ? name : GetAnimationName(-1), 0);
}

void CWeapon::Update() {
	m_PreviousAnimation = m_Animation;
	ProcessQueue(true);
	if (m_pModel) {
		BindModel();
		m_pModel->Update(true);
		RunModelInitServerEx(this, m_nModel, m_PreviousAnimation, m_Animation);
	}
	UpdateViewOffset();
}

namespace {
struct Bob {
	f32 goal;
	f32 rate; // per second
};
} // namespace

static constexpr Bob STANDING_BOB = {5.0f, 10.0f};
static constexpr Bob SLOW_BOB = {25.0f, 2.5f};
static constexpr Bob FAST_BOB = {50.0f, 4.0f};

// The weapon swings with its owner's steps, and sinks or rises while he falls or jumps.
void CWeapon::UpdateViewOffset() {
	static constexpr f32 MOST_BOB = 50.0f;
	const f32 frameTime = g_pSysTimer->df;
	const f64 swing = 2 * GetGameMoment();
	m_vViewOffset = {f32(std::sin(swing)) * 0.125f * m_fBob, f32(std::sin(2 * swing)) * m_fBob, f32(std::cos(swing)) * 0.125f * m_fBob};
	if (GetFireMode() != EWM_PRIMARY) {
		m_vViewOffset.y *= 0.25f;
	}
	if (m_pOwner && m_pOwner->m_vVelocity.y != 0) {
		m_vViewOffset.y = -0.15f * m_pOwner->m_vVelocity.y * frameTime;
		m_fBob = 0;
	}
	// Odd movement states are slow, even ones are fast.
	const i32 moving = m_pOwner ? m_pOwner->GetMoveState() : 0;
	if (moving >= 0 && moving <= 8) {
		const Bob& bob = moving == 0 ? STANDING_BOB : moving % 2 ? SLOW_BOB : FAST_BOB;
		m_fBob += (bob.goal > m_fBob ? bob.rate : -bob.rate) * frameTime;
	}
	m_fBob = std::clamp(m_fBob, -MOST_BOB, MOST_BOB);
	m_vViewOffset += m_vBaseOffset;
}

// --- Events, which come from the lines of the weapon's model

constexpr EventTable<CWeapon> CWeapon::s_Events = {
	{ET_PlaySound, &CWeapon::EH_PlaySound},
	{ET_Loopsound, &CWeapon::EH_Loopsound},
	{ET_PrecacheSound, &CWeapon::EH_PrecacheSound},
};

void CWeapon::EH_PlaySound(CEvent* event) {
	const i32 sound = g_WeaponSoundCache.Precache(event->args.GetString(2));
	if (m_pOwner) {
		m_pOwner->PlaySound(CHAN_WEAPON, sound);
	}
}

void CWeapon::EH_PrecacheSound(CEvent* event) {
	g_WeaponSoundCache.Precache(event->args.GetString(1));
}

void CWeapon::EH_Loopsound(CEvent* event) {
	if (!m_pOwner) {
		return;
	}
	const char* name = event->args.GetString(1);
	if (std::strcmp(name, "none") == 0) {
		m_pOwner->SetLoopTimer(GetNextActionTime());
	} else {
		m_pOwner->nLoopSound = g_WeaponSoundCache.Precache(name);
		m_pOwner->SetLoopTimer(NEVER);
	}
}

// --- Level start

void CWeapon::PrecacheWeaponry() {
	g_pWeaponMgr->ResetLevelState();
	for (const char* name : {"mifs/sfx/sfx_wpn_rocket.mif", "mifs/sfx/sfx_wpn_torpedo.mif", "mifs/sfx/sfx_wpn_ball_lightning.mif"}) {
		ResName file;
		file.Set(name);
		const i32 model = gm->pCM->RegisterModel(&file);
		im->Checkpoint("after gm->pCM->RegisterModel( '%s' );", name);
		RunModelInitServer(g_pWeaponMgr, model);
		im->Checkpoint("after ExecuteModelCommands for '%s'", name);
	}
	g_WeaponSoundCache.Precache("waves/weapons/sfx/sel_none");
	g_WeaponSoundCache.Precache("waves/weapons/explosions/fire_auto");
	if (g_gamemode) {
		g_WeaponSoundCache.Precache("waves/players/SFX/vyrndamage");
	}
}
