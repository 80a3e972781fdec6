// The ways in which the AI's creatures use their weapons.
#pragma once

#include "engine/types.h"

#define FOR_EACH_ATTACK_TYPE(X) \
	X(EAT_NONE, "none") \
	X(EAT_MELEE, "melee") \
	X(EAT_POWERMELEE, "powermelee") \
	X(EAT_GRENADE, "grenade") \
	X(EAT_PISTOL, "pistol") \
	X(EAT_RIFLE, "rifle") \
	X(EAT_ZOOMRIFLE, "zoomrifle") \
	X(EAT_SUBMACHINE, "submachine") \
	X(EAT_MACHINEGUN, "machinegun") \
	X(EAT_ROCKET, "rocket") \
	X(EAT_FLAMETHROWER, "flamethrower") \
	X(EAT_CANNON, "cannon") \
	X(EAT_BUTTOFWEAPON, "buttofweapon") \
	X(EAT_UNDEFINED, "undefined") /* no attack type */

enum EAttackType : i32 {
#define ATTACK_TYPE_ENUMERATOR(id, name) id,
	FOR_EACH_ATTACK_TYPE(ATTACK_TYPE_ENUMERATOR)
#undef ATTACK_TYPE_ENUMERATOR
		EAT_UNKNOWN, // result for an unknown name
	EAT_COUNT = EAT_UNDEFINED
};

// Ignores case.
EAttackType GetAttackTypeByName(const char* name);
// "_bad_attack_type_" for a number that is none.
const char* GetAttackTypeName(i32 type);

// How much the AI likes a weapon; more is better.
i32 GetWeaponRank(i32 weapon);
inline bool IsWeaponPreferred(i32 weapon, i32 other) {
	return GetWeaponRank(weapon) > GetWeaponRank(other);
}
