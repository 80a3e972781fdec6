// What a creature picks up and wears.
#include "game/creatures/monster.h"

#include "game/objects/items/attach_slots.h"

bool CMonster::TryPickUp(CEntity* item, bool forced) {
	return false;
}

bool CMonster::CanPickUpItem(CEntity* item, bool forced) {
	return false;
}

bool CMonster::PickUpItem(CEntity* item, bool forced) {
	return false;
}

i32 CMonster::GetItemSlotWeaponId(i32 slot) {
	return EWI_TOTAL;
}

void CMonster::TakeSecondGun() {}

void CMonster::SetItemFlag(i32 slot, bool on) {
	const u32 bit = slot >= 0 && slot < eAttSlotTotal ? 1u << slot : 0;
	if (on) {
		dwAttachedItems |= bit & m_dwParsedItemSlots;
	} else {
		dwAttachedItems &= ~bit;
	}
}
