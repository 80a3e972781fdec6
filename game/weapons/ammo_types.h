// The kinds of ammunition by number.
#pragma once

#include "game/weapons/weapon_ids.h"

// The constant, the name in settings, items and scripts, the key of its text for players, and the weapon that a creature
// gets together with this ammunition.
#define FOR_EACH_AMMO_TYPE(X) \
	X(AMMO_AMPULES, "ampules", "no help", EWI_TOTAL) \
	X(AMMO_9MM, "9mm_ammo", "SYS_9mm_ammo", EWI_TOTAL) \
	X(AMMO_WALTER, "walter_ammo", "SYS_walter_ammo", EWI_TOTAL) \
	X(AMMO_COLT, "colt_ammo", "SYS_colt_ammo", EWI_TOTAL) \
	X(AMMO_K98, "k98_ammo", "SYS_k98_ammo", EWI_TOTAL) \
	X(AMMO_SVT40, "svt40_ammo", "SYS_svt40_ammo", EWI_TOTAL) \
	X(AMMO_B41, "b41_ammo", "SYS_b41_ammo", EWI_TOTAL) \
	X(AMMO_M1918, "m1918_ammo", "SYS_m1918_ammo", EWI_TOTAL) \
	X(AMMO_STG44, "stg44_ammo", "SYS_stg44_ammo", EWI_TOTAL) \
	X(AMMO_FG42, "fg42_ammo", "SYS_fg42_ammo", EWI_TOTAL) \
	X(AMMO_PPSH, "ppsh_ammo", "SYS_ppsh_ammo", EWI_TOTAL) \
	X(AMMO_MG42, "mg42_ammo", "SYS_mg42_ammo", EWI_TOTAL) \
	X(AMMO_THOMPSON, "thompson_ammo", "SYS_thompson_ammo", EWI_TOTAL) \
	X(AMMO_DEGTEREV, "degterev_ammo", "SYS_mgdp_ammo", EWI_TOTAL) \
	X(AMMO_ITHACA37, "ithaca37_ammo", "SYS_ithaca37_ammo", EWI_TOTAL) \
	X(AMMO_PANZERSHREK_SHELL, "panzershrek_shell", "SYS_bullets_panzer", EWI_TOTAL) \
	X(AMMO_PHENIX_FUEL, "phenix_fuel", "SYS_bullets_ballons", EWI_TOTAL) \
	X(AMMO_GRENADE_M39, "grenade_m39", "SYS_bullets_grenade", EWI_GRENADE_M39) \
	X(AMMO_GRENADE_STUN, "grenade_stun", "SYS_bullets_grenade_stun", EWI_GRENADE_STUN) \
	X(AMMO_MOLOTOV, "molotov", "SYS_molotov", EWI_MOLOTOV) \
	X(AMMO_SHELL, "shell", "SYS_shell", EWI_TOTAL)

// AMMO_TOTAL means no ammunition wherever a type is stored.
enum AmmoType : i32 { FOR_EACH_AMMO_TYPE(ENUMERATOR) AMMO_TOTAL };

struct AmmoTypeInfo {
	const char* name;
	const char* helpKey;
	i32 weapon; // EWI_TOTAL for none
};

inline constexpr AmmoTypeInfo AMMO_TYPES[] = {
#define AMMO_TYPE_ROW(id, name, helpKey, weapon) {name, helpKey, weapon},
	FOR_EACH_AMMO_TYPE(AMMO_TYPE_ROW)
#undef AMMO_TYPE_ROW
};

static_assert(AMMO_SHELL == 20, "saved games know them by number: a new one goes to the end, and ends older saves");
