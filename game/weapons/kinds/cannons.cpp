#include "game/weapons/kinds/cannons.h"

#include <algorithm>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/trace_records.h"
#include "game/core/game_clock.h"
#include "game/core/level_trace.h"
#include "game/creatures/monster.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/weapon_manager.h"
#include "game/weapons/weapon_parameters.h"

CWeaponCannon::CWeaponCannon(CMonster* owner, bool hidden) : CWeaponStd(owner, hidden) {
	m_nWeaponSlot = EWS_HEAVY;
	m_nMeansOfDeath = MOD_ROCKET;
}

const char* CWeaponCannon::GetDefaultEffectName(i32 surface) {
	return surface == SURFACE_SAND ? "tank_rocket_explosion_on_earth" : "tank_rocket_explosion_on_concrete";
}

void CWeaponCannon::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_fDamage = 250.0f;
	m_nClipCapacity = 1;
	m_nFireModesCount = 1;
	TShotInfo& shot = m_ShotInfo[EWM_PRIMARY];
	shot.m_fShotTime = 1.0f;
	shot.m_fReloadTime = 0;
	shot.m_fReloadTimeFull = 0;
	shot.m_fBulletKick = 5000.0f;
	shot.m_nAmmoType = AMMO_SHELL;
	if (g_pEffMgr) {
		m_nCommonEffectId = g_pEffMgr->GetEffectId(GetDefaultEffectName(SURFACE_COMMON));
		m_nSandEffectId = g_pEffMgr->GetEffectId(GetDefaultEffectName(SURFACE_SAND));
	}
}

void CWeaponCannon::ProcessEffect(CWeaponParameters& parameters, const char* name, i32& effect, i32 surface) {
	TShortString text;
	if (!parameters.IsReading()) {
		parameters.WriteText(name, g_pEffMgr && effect != -1 ? g_pEffMgr->GetEffectName(effect) : "");
	} else if (g_pEffMgr && parameters.ReadText(name, text)) {
		effect = g_pEffMgr->GetEffectId(text.text);
		if (effect == -1) {
			effect = g_pEffMgr->GetEffectId(GetDefaultEffectName(surface));
		}
	}
}

void CWeaponCannon::ProcessParameters(CWeaponParameters& parameters) {
	ProcessHeavyWeapon(parameters, true);
	ProcessEffect(parameters, "CommonEffectName", m_nCommonEffectId, SURFACE_COMMON);
	ProcessEffect(parameters, "SandEffectName", m_nSandEffectId, SURFACE_SAND);
}

void CWeaponCannon::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	ArchiveEffectId(media, m_nCommonEffectId);
	ArchiveEffectId(media, m_nSandEffectId);
}

// --- Shooting

void CWeaponCannon::Deactivate() {
	CWeaponStd::Deactivate();
	m_fDeactivateStartDepth = 0;
}

// Fires a single shell, whatever the size of the volley.
void CWeaponCannon::DoFire(i32 mode, i32 count) {
	static constexpr f32 LONGEST_SHOT_TIME = 2.5f;
	QVec3 start, direction, impact;
	m_pOwner->GetAttackStartPosition(start);
	m_pOwner->GetAimDirection(direction);
	m_pOwner->SendEffect(g_pWeaponMgr->GetFireEffectId(GetWeaponId()), -1);
	TShotValues shot;
	shot.damage = m_fDamage;
	shot.force = m_ShotInfo[EWM_PRIMARY].m_fBulletKick;
	shot.hitEffect = shot.ricochetEffect = EFX_TOTAL;
	shot.range = m_fMaxDist;
	shot.carried = m_fDamage;
	shot.meansOfDeath = MOD_ROCKET;
	shot.flags = ESF_AI_NOISE;
	if (TraceShot(m_pOwner, start, direction, shot, &impact)) {
		OnShotImpact(impact, direction);
	}
	m_fNextActionTime = GetGameMoment() + std::min(m_ShotInfo[EWM_PRIMARY].m_fShotTime, LONGEST_SHOT_TIME);
	m_dwState = EWST_FIRING;
}

// The explosion belongs to the ground, but an effect needs an entity. This one exists only during the call.
void CWeaponCannon::OnShotImpact(const QVec3& at, const QVec3& direction) {
	static constexpr f32 REACH = 500;
	static constexpr i32 SILENT_SURFACE = 15;
	const TraceResult ground = TraceLevel(at - direction * REACH, at + direction * REACH);
	const bool isFound = !ground.allSolid && !ground.startSolid && ground.fraction < 1;
	const i32 surface = isFound ? ground.surface >> 8 : SURFACE_COMMON;
	if (surface == SILENT_SURFACE) {
		return;
	}
	CProjectile* carrier = static_cast<CProjectile*>(g_pEM->Create(ET_PROJECTILE));
	if (!carrier) {
		return;
	}
	carrier->SetOrigin(at);
	carrier->m_nGroundEntity = m_pOwner->GetRef();
	carrier->room = m_pOwner->room;
	g_pEM->LinkToRooms(carrier);
	if (g_pEffMgr) {
		const i32 effect = surface == SURFACE_SAND ? m_nSandEffectId : m_nCommonEffectId;
		g_pEffMgr->CreateEffect(effect, carrier, at, isFound ? ground.normal : QVec3{0, 1, 0}, 0);
	}
	carrier->Delete();
}
