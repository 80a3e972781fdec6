#include "game/weapons/kinds/cannons.h"

#include "engine/stream/media.h"
#include "game/effects/effects_manager.h"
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
	CWeapon::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fActivatingTime));
	parameters.Process(PARAMETER(m_fDeactivatingTime));
	parameters.Process(PARAMETER(m_fDeactDeep));
	parameters.Process(PARAMETER(m_fMaxDist));
	parameters.Process(PARAMETER(m_fDamage));
	parameters.Process(PARAMETER(m_nClipCapacity));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChargeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fReloadTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fReloadTimeFull));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fBulletKick));
	ProcessSpread(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickYaw));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fKickPitch));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fMaxKickYaw));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fMaxKickPitch));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fRandomKickYaw));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fRandomKickPitch));
	ProcessKickTimes(parameters);
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fChangeModeTime));
	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fSpeedUp));
	ProcessEffect(parameters, "CommonEffectName", m_nCommonEffectId, SURFACE_COMMON);
	ProcessEffect(parameters, "SandEffectName", m_nSandEffectId, SURFACE_SAND);
}

void CWeaponCannon::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.ArchiveUnsigned(m_nCommonEffectId);
	media.ArchiveUnsigned(m_nSandEffectId);
}
