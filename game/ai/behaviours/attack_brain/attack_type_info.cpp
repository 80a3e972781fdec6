#include "game/ai/behaviours/attack_brain/attack_type_info.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/game_cvars.h"
#include "game/creatures/monster.h"

bool CAttackTypeInfo::Init(i32 type, i32 weapon, const Modes& modes) {
	if (g_developer) {
		gm->DPrintf("Initialize attack type - %s; weapon - %s", GetAttackTypeName(type), GetWeaponNameById(weapon));
	}
	m_nWeaponId = weapon;
	m_eAttackType = type;
	m_nModeCheckCount = u32(modes.checks);
	m_dwRecordFlags &= ~(FIRE.All() | CHANGE.All() | ATTACK.All() | FORGOTTEN.All());
	m_dwRecordFlags |= FIRE.Of(modes.fire) | CHANGE.Of(modes.change) | ATTACK.Of(modes.attack);
	m_dwRecordFlags |= modes.forgotten == 0 ? FORGOTTEN.All() : FORGOTTEN.Of(modes.forgotten);
	const bool isGood = FIRE.Of(modes.fire) && ATTACK.Of(modes.attack) && modes.change >= 0 && modes.change <= 3 && modes.forgotten >= -1 &&
	                    modes.forgotten <= 3;
	if (isGood) {
		m_dwRecordFlags |= ARF_INITIALIZED;
	}
	return isGood;
}

bool CAttackTypeInfo::IsReady(CMonster& owner) const {
	return (m_dwRecordFlags & ARF_INITIALIZED) && owner.IsWeaponReady(m_nWeaponId, GetFireMode());
}

i32 CAttackTypeInfo::GetResetMode() const {
	const u32 modes = m_dwRecordFlags & FORGOTTEN.All();
	return modes == FORGOTTEN.All() ? 0 : modes ? FORGOTTEN.Lowest(modes) : -1;
}

// --- The weapon needs some time for a change of its mode, so it is asked several times in a row.

bool CAttackTypeInfo::CheckModeConfirmed(u32 weaponModes) {
	m_nModeChecks++;
	const bool isConfirmed = m_nModeChecks >= m_nModeCheckCount && (weaponModes & WeaponModeBits.Of(GetFireMode()));
	SetBits(m_dwRecordFlags, ARF_MODE_CONFIRMED, isConfirmed);
	return isConfirmed;
}

// Whether the weapon is still to be told.
bool CAttackTypeInfo::RequestMode(u32& weaponModes) {
	const u32 mode = WeaponModeBits.Of(GetFireMode());
	if (!(weaponModes & mode)) {
		m_nModeChecks = 0;
	}
	weaponModes = (weaponModes & ~WeaponModeBits.All()) | mode;
	return m_nModeCheckCount == 0 || m_nModeChecks < m_nModeCheckCount - 1;
}

void CAttackTypeInfo::OnShot(u32& weaponModes) {
	m_fShotTime = g_fAITime;
	m_nShots++;
	m_nShotsSinceSelect++;
	const i32 forgotten = GetResetMode();
	weaponModes &= ~(forgotten == 0 ? WeaponModeBits.All() : WeaponModeBits.Of(forgotten));
}

// --- Saving

void CAttackTypeInfo::Archive(CMedia& media) {
	media.Archive(m_fShotDelay);
	media.Archive(m_fSelectTime);
	media.Archive(m_fDeselectTime);
	media.Archive(m_fShotTime);
	media.ArchiveLong(m_nShots);
	media.ArchiveLong(m_nShotsSinceSelect);
	for (u32* count : {&m_nModeChecks, &m_nModeCheckCount}) {
		i32 value = i32(*count);
		media.ArchiveLong(value);
		*count = u32(value);
	}
	media.ArchiveUnsigned(m_eAttackType);
	media.ArchiveUnsigned(m_nWeaponId);
	media.ArchiveSigned(m_dwRecordFlags);
	media.Archive(m_fNearDistance);
	media.Archive(m_fFarDistance);
	media.Archive(m_fMaxDistance);
	media.Archive(m_fMinDistance);
	media.Require(m_nWeaponId >= 0 && m_nWeaponId <= EWI_TOTAL, "weapon of an attack type");
}

bool CAttackBrainSafer::SetWeaponMode(i32 weapon, i32 mode) {
	u32& modes = m_anWeaponModes[weapon];
	modes = (modes & ~WeaponModeBits.All()) | (mode == 0 ? WeaponModeBits.All() : WeaponModeBits.Of(mode));
	return mode >= -1 && mode <= 3;
}

void CAttackBrainSafer::Archive(CMedia& media) {
	if (g_developer) {
		gm->DPrintf("CAttackBrainSafer::Archive");
	}
	media.ArchiveRaw(m_anWeaponModes, sizeof m_anWeaponModes);
	for (CAttackTypeInfo& type : m_aAttackTypes) {
		type.Archive(media);
	}
}
