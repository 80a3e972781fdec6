#include "game/weapons/kinds/m1918.h"

#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/weapons/weapon_parameters.h"

void CWeaponM1918::ResetParameters() {
	CWeaponRifle::ResetParameters();
	m_nBurstShots = 0;
	m_fDelayBeforeRepeatFire = 1.0f;
}

void CWeaponM1918::ProcessParameters(CWeaponParameters& parameters) {
	CWeaponRifle::ProcessParameters(parameters);
	parameters.Process(PARAMETER(m_fDelayBeforeRepeatFire));
}

void CWeaponM1918::Archive(CMedia& media) {
	CWeaponRifle::Archive(media);
	media.Archive(m_nBurstShots);
	media.Archive(m_fDelayBeforeRepeatFire);
	ArchiveGameSeconds(media, m_fRepeatFireTime);
}

// --- Bursts

void CWeaponM1918::NoteButtons(u32 previousButtons, u32 buttons) {
	CWeaponRifle::NoteButtons(previousButtons, buttons);
	const f64 now = GetGameMoment();
	if (!(buttons & ATTACK_BUTTONS)) {
		m_nBurstShots = 0;
		m_bFreshPress = true;
		m_fAttackStartTime = now;
	} else if (!m_bFreshPress && m_fRepeatFireTime != 0 && m_fRepeatFireTime < now) {
		m_nBurstShots = 0;
		m_bFreshPress = true;
		m_fRepeatFireTime = 0;
		m_fAttackStartTime = now;
	}
}

// Goes on only if the trigger was held before this call.
void CWeaponM1918::UpdateRecharging(u32 previousButtons, u32 buttons, bool isOver) {
	CWeaponRifle::UpdateRecharging(previousButtons, previousButtons, isOver);
}

void CWeaponM1918::OnVolley(i32 count) {
	m_nBurstShots += u32(count);
	if (m_nBurstShots >= BURST && m_fDelayBeforeRepeatFire != 0) {
		m_fRepeatFireTime = GetGameMoment() + m_fDelayBeforeRepeatFire;
		m_nBurstShots = 0;
		m_bFreshPress = false;
	}
}
