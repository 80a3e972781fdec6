// The ammunition in a weapon that is picked up.
#include <algorithm>

#include "game/core/random.h"
#include "game/entities/entity.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon.h"

// For an item that doesn't name an amount: more than half a clip, or 0 for a weapon without one.
static i32 GetDefaultAmount(i32 clipCapacity) {
	const i32 half = clipCapacity / 2;
	return half >= 2 ? clipCapacity - Random() % half : std::max(clipCapacity, 0);
}

static i32 GetItemAmount(CAIItemInfo& item, i32 part, i32 clipCapacity) {
	const i32 amount = item.GetValue(part);
	return amount < 0 ? GetDefaultAmount(clipCapacity) : std::min(amount, std::max(clipCapacity, 0));
}

bool CWeapon::GiveItemAmmo(CAIItemInfo& item, CEntity* receiver, i32 part) {
	if (receiver->m_dwType == ET_ACTOR) {
		return false;
	}
	const i32 amount = GetItemAmount(item, part, m_nClipCapacity);
	if (amount == 0) {
		return true;
	}
	const i32 type = GetAmmoType(EWM_PRIMARY);
	const i32 room = CLimits::GetMaxAmmo(type) - receiver->GetAmmo(type);
	if (room <= 0) {
		return false;
	}
	receiver->AddAmmo(type, std::min(amount, room));
	return true;
}

void CWeapon::FillClipFromItem(CAIItemInfo& item, CEntity* receiver, i32 part) {
	const i32 type = GetAmmoType(EWM_PRIMARY);
	const i32 amount = GetItemAmount(item, part, m_nClipCapacity);
	const i32 fromStock = std::clamp(m_nClipCapacity - amount, 0, std::max(receiver->GetAmmo(type), 0));
	receiver->AddAmmo(type, -fromStock);
	SetClipAmmo(amount + fromStock);
}
