#include "game/weapons/kinds/ithaca37.h"

#include "engine/client_records.h"
#include "engine/stream/media.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon_manager.h"
#include "game/weapons/weapon_parameters.h"

enum ReloadStep : u32 {
	RELOAD_NONE,
	RELOAD_START,
	RELOAD_INSERT,
	RELOAD_END, // also puts in the last shell
	RELOAD_BREAK
};

static constexpr const char* RELOAD_ANIMATIONS[] = {"default", "reload_start", "reload_bullet_in", "reload_end", "reload_break"};

// Limited to the shots that can wait at the same time.
static constexpr i32 MOST_BULLETS = 1023;

CWeaponShotgun::CWeaponShotgun(CMonster* owner, bool hidden, const TGun& gun) : CWeaponStd(owner, hidden, gun) {
	m_nWeaponSlot = EWS_RIFLE;
}

void CWeaponShotgun::ResetParameters() {
	CWeaponStd::ResetParameters();
	m_nBulletsCount = 10;
}

void CWeaponShotgun::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponStd::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_nBulletsCount), 0, MOST_BULLETS);
}

void CWeaponShotgun::Archive(CMedia& media) {
	CWeaponStd::Archive(media);
	media.ArchiveUnsigned(m_nBulletsCount);
	media.Require(m_nBulletsCount >= 0 && m_nBulletsCount <= MOST_BULLETS, "number of pellets");
	media.Archive(m_nReloadStep);
	media.Require(m_nReloadStep <= RELOAD_BREAK, "step of a reload");
}

// --- Shooting

void CWeaponShotgun::DoFire(i32 mode, i32 count) {
	const TShotInfo& info = m_ShotInfo[mode];
	QVec3 start;
	m_pOwner->GetShotOrigin(start);
	for (i32 shell = 0; shell < count; shell++) {
		const f32 spread = GetSpread();
		for (i32 pellet = 0; pellet < m_nBulletsCount; pellet++) {
			AddPellet(info, start, spread);
		}
		GrowSpread(info);
	}
	ShowWeaponFire(*m_pOwner, GetWeaponId());
}

// A pellet flies where its owner aims: no owner gets help, and none is made to miss.
void CWeaponShotgun::AddPellet(const TShotInfo& info, const QVec3& start, f32 spread) {
	QVec3 direction;
	m_pOwner->GetAimDirection(direction);
	TShotValues shot;
	shot.damage = m_fDamage;
	shot.force = info.m_fBulletKick;
	shot.hitEffect = GetHitEffect();
	shot.ricochetEffect = GetRicochetEffect();
	shot.horizontalSpread = shot.verticalSpread = spread;
	shot.range = m_fMaxDist;
	shot.ricochets = RollRicochets();
	shot.meansOfDeath = GetMeansOfDeath();
	shot.size = info.m_fShotBoxSize;
	shot.passChance = info.m_fShotThrough;
	shot.flags = GetShotFlags();
	TLeadShot lead;
	lead.Init(m_pOwner, start, direction, shot);
	AddLeadShot(lead);
}

// --- Loading: shell by shell, each for the length of its animation

const char* CWeaponShotgun::GetAnimationName(i32 state) {
	const u32 asked = state == -1 ? m_dwState : u32(state);
	return asked == EWST_RELOADING ? RELOAD_ANIMATIONS[RELOAD_START] : CWeaponStd::GetAnimationName(state);
}

i32 CWeaponShotgun::GetOwnerAnimation(i32 normal) {
	static constexpr i32 BEGINS_TO_LOAD = 17;
	return IsReloading() && m_nReloadStep == RELOAD_START ? BEGINS_TO_LOAD : CWeaponStd::GetOwnerAnimation(normal);
}

void CWeaponShotgun::StartReload() {
	m_nReloadStep = RELOAD_NONE;
	CWeaponStd::StartReload();
	if (m_dwState == EWST_RELOADING) {
		StartReloadStep(RELOAD_START);
	}
}

void CWeaponShotgun::StartReloadStep(u32 step) {
	m_nReloadStep = step;
	PlayAnimation(RELOAD_ANIMATIONS[step]);
}

void CWeaponShotgun::InsertNextShell() {
	const i32 stock = GetClipAmmo();
	if (stock <= 0) {
		StartReloadStep(RELOAD_BREAK);
	} else if (GetAmmoCount(m_nFireMode) >= GetClipCapacity(m_nFireMode) - 1 || stock == 1) {
		StartReloadStep(RELOAD_END);
	} else {
		if (m_nReloadStep == RELOAD_INSERT) {
			PlayAnimation(RELOAD_ANIMATIONS[RELOAD_END]); // so that the next one begins anew
		}
		StartReloadStep(RELOAD_INSERT);
	}
}

// False when the owner has lost his last shell in the meantime.
bool CWeaponShotgun::InsertShell() {
	if (GetClipAmmo() <= 0) {
		StartReloadStep(RELOAD_BREAK);
		return false;
	}
	SetClipAmmoForMode(GetAmmoCount(m_nFireMode) + 1, m_nFireMode);
	m_pOwner->AddAmmo(m_ShotInfo[m_nFireMode].m_nAmmoType, -1);
	return true;
}

void CWeaponShotgun::EndReload() {
	m_nReloadStep = RELOAD_NONE;
	m_dwState = EWST_READY;
	FinishAction();
}

void CWeaponShotgun::UpdateReloading(u32 buttons, bool isOver) {
	if (!m_pModel) {
		m_nReloadStep = RELOAD_NONE;
		CompleteReload();
		return;
	}
	const bool canBreak = m_nReloadStep == RELOAD_INSERT || m_nReloadStep == RELOAD_END;
	if (canBreak && GetAmmoCount(m_nFireMode) != 0 && (buttons & UB_FIRE)) {
		StartReloadStep(RELOAD_BREAK);
	}
	if (IsPlaying(RELOAD_ANIMATIONS[m_nReloadStep])) {
		return;
	}
	switch (m_nReloadStep) {
	case RELOAD_START: InsertNextShell(); break;
	case RELOAD_INSERT:
		if (InsertShell()) {
			InsertNextShell();
		}
		break;
	case RELOAD_END:
		if (InsertShell()) {
			EndReload();
		}
		break;
	default: EndReload(); break;
	}
}
