// The weapons by number, with the names that parameter files, scripts and commands use.
#pragma once

#include "engine/named_value.h"

#define FOR_EACH_WEAPON(X) \
	X(EWI_NONE, "none") \
	X(EWI_MELEE, "melee") \
	X(EWI_MOLOTOV, "molotov") \
	X(EWI_GRENADE_M39, "grenade") \
	X(EWI_GRENADE_STUN, "grenade_stun") \
	X(EWI_WALTER, "walter") \
	X(EWI_LUGER, "luger") \
	X(EWI_COLT, "colt") \
	X(EWI_ITHACA37, "ithaca37") \
	X(EWI_K98, "k98") \
	X(EWI_K98_SNIPER, "k98_sniper") \
	X(EWI_SVT40, "svt40") \
	X(EWI_SVT40_NO_SNIPER, "svt40_no_sniper") \
	X(EWI_B41, "b41") \
	X(EWI_M1918, "m1918") \
	X(EWI_MP40, "mp40") \
	X(EWI_STG44, "stg44") \
	X(EWI_FG42, "fg42") \
	X(EWI_PPSH, "ppsh") \
	X(EWI_THOMPSON, "thompson") \
	X(EWI_MG42, "mg42") \
	X(EWI_MGDP, "mgdp") \
	X(EWI_PANZERSHREK, "panzer") \
	X(EWI_BALLLIGHTNING, "ball_lightning") \
	X(EWI_PHENIX, "phenix") \
	X(EWI_CANNON, "cannon") \
	X(EWI_CANNON_LIGHT, "cannon_light") \
	X(EWI_BLUDGEON, "bludgeon") \
	X(EWI_BUTTOFWEAPON, "buttofweapon") \
	X(EWI_BIGGUN, "biggun") \
	X(EWI_BIGGUN_GRENADE, "biggun_grenade")

// EWI_TOTAL means no weapon wherever an id is stored; EWI_NONE is the weapon of empty hands.
enum WeaponId : i32 { FOR_EACH_WEAPON(ENUMERATOR) EWI_TOTAL, EWI_FIRST = EWI_NONE };

enum EWeaponType : i32 {
	EWT_CUSTOM,
	EWT_MELEE,
	EWT_MEDKIT,
	EWT_GRENADE,
	EWT_PISTOL,
	EWT_RIFLE,
	EWT_MGUN,
	EWT_ROCKETLAUNCHER,
	EWT_FLAMETHROWER,
	EWT_CANNON,
	EWT_NONE
};

// The places where a creature carries weapons, one weapon in each.
enum EWeaponSlot : i32 { EWS_MELEE, EWS_PISTOL, EWS_RIFLE, EWS_MGUN, EWS_HEAVY, EWS_GRENADE, EWS_CUSTOM, EWS_NONE };

// The two fire modes of a weapon.
enum WeaponMode : i32 { EWM_PRIMARY, EWM_SECONDARY };

inline constexpr const char* WEAPON_NAMES[] = {
#define WEAPON_NAME(id, name) name,
	FOR_EACH_WEAPON(WEAPON_NAME)
#undef WEAPON_NAME
};
inline constexpr const char* WEAPON_TYPE_NAMES[] = {"custom", "melee", "medkit",         "grenade",      "pistol",
                                                    "rifle",  "mgun",  "rocketlauncher", "flamethrower", "cannon"};
inline constexpr const char* WEAPON_SLOT_NAMES[] = {"melee", "pistol", "rifle", "mgun", "heavy", "grenade", "custom"};

inline constexpr NamedValue WEAPON_CONSTANTS[] = {
	NAMED_VALUE(EWI_FIRST),
	FOR_EACH_WEAPON(NAMED_ROW) NAMED_VALUE(EWI_TOTAL),
};

// The weapon's name, or "<UnknownWeaponID>".
const char* GetWeaponNameById(i32 weapon);
// Matches exactly; EWI_TOTAL for any other name.
i32 FindWeaponId(const char* name);

static_assert(EWI_TOTAL == 31 && EWI_BIGGUN_GRENADE == 30, "a new weapon has to replace an old one: see weapon.h");
static_assert(std::size(WEAPON_TYPE_NAMES) == EWT_NONE && std::size(WEAPON_SLOT_NAMES) == EWS_NONE);
