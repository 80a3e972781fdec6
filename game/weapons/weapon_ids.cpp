#include "game/weapons/weapon_ids.h"

const char* GetWeaponNameById(i32 weapon) {
	return weapon >= 0 && weapon < EWI_TOTAL ? WEAPON_NAMES[weapon] : "<UnknownWeaponID>";
}
