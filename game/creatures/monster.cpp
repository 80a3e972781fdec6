#include "game/creatures/monster.h"

#include "engine/math/vector.h"
#include "game/core/game_clock.h"
#include "game/objects/items/attach_slots.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon_manager.h"

CMonster::CMonster() : m_nBodySoundTime(i32(GetGameTime())) {}

CPhysicShadow* CMonster::GetMover() {
	return m_pShadow;
}

void CMonster::SetItemFlag(i32 slot, bool on) {
	const u32 bit = slot >= 0 && slot < eAttSlotTotal ? 1u << slot : 0;
	if (on) {
		dwAttachedItems |= bit & m_dwParsedItemSlots;
	} else {
		dwAttachedItems &= ~bit;
	}
}

i32 CMonster::GetCurrentWeaponSlot() const {
	return g_pWeaponMgr ? g_pWeaponMgr->GetWeaponSlot(m_nCurrentWeapon) : EWS_NONE;
}

bool CMonster::AIR_IsMoved() {
	return VectorLengthSquared(m_vVelocity) > 0;
}

// The zero vector anew each time, since scripts may write to it.
QVec3& CMonster::AIR_LastEnemyPos() {
	static QVec3 nowhere;
	return nowhere = {};
}

bool CMonster::ReloadWeaponParameters(i32 weapon) {
	return false;
}
