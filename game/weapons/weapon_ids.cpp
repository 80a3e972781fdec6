#include "game/weapons/weapon_ids.h"

#include <algorithm>
#include <string_view>

const char* GetWeaponNameById(i32 weapon) {
	return weapon >= 0 && weapon < EWI_TOTAL ? WEAPON_NAMES[weapon] : "<UnknownWeaponID>";
}

i32 FindWeaponId(const char* name) {
	return i32(std::find(std::begin(WEAPON_NAMES), std::end(WEAPON_NAMES), std::string_view(name)) - WEAPON_NAMES);
}
