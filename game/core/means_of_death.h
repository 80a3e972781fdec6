// The causes of damage and death.
#pragma once

#include "engine/named_value.h"

#define FOR_EACH_MEANS_OF_DEATH(X) \
	X(MOD_NONE) \
	X(MOD_QUIT) \
	X(MOD_SUICIDE) \
	X(MOD_STILL_SUICIDE) \
	X(MOD_FALL) \
	X(MOD_CLAMP) \
	X(MOD_CRUSH) \
	X(MOD_METEORITE) \
	X(MOD_HAZARDOUS_ENVIRONMENT) \
	X(MOD_STATIS_STARTING) \
	X(MOD_ACTIVE_FLAME) \
	X(MOD_PASSIVE_FLAME) \
	X(MOD_MELEE) \
	X(MOD_KNIFE) \
	X(MOD_MOLOTOV) \
	X(MOD_GRENADE_M39) \
	X(MOD_GRENADE_STUN) \
	X(MOD_WALTER) \
	X(MOD_LUGER) \
	X(MOD_COLT) \
	X(MOD_ITHACA37) \
	X(MOD_K98) \
	X(MOD_SVT40) \
	X(MOD_B41) \
	X(MOD_M1918) \
	X(MOD_MP40) \
	X(MOD_STG44) \
	X(MOD_FG42) \
	X(MOD_PPSH) \
	X(MOD_THOMPSON) \
	X(MOD_MG42) \
	X(MOD_MGDP) \
	X(MOD_BIGGUN) \
	X(MOD_FLAK) \
	X(MOD_ROCKET) \
	X(MOD_ROCKET_SPLASH) \
	X(MOD_BALL_LIGHTNING) \
	X(MOD_FLAMETHROWER) \
	X(MOD_FORCED_DEATH)

enum MeansOfDeath : i32 { FOR_EACH_MEANS_OF_DEATH(ENUMERATOR) MOD_TOTAL };

// Flags in the upper bits of a means of death.
enum MeansOfDeathFlags : i32 {
	MODF_LEGSSHOT = 0x40000000,
	MODF_DISMEMBER = 0x20000000,
	MODF_NOPROTECT = 0x10000000,
	MODF_NODISMEMBER = 0x08000000,
	MODF_NOKNOCKBACK = 0x04000000,
	MODF_HEADSHOT = 0x02000000,
	MODF_HANDSHOT = 0x01000000,
	MODF_MASK = 0x77000000 // leaves MODF_NODISMEMBER out
};

// Without any of the flags.
constexpr i32 GetPlainMod(i32 mod) {
	return mod & ~(MODF_MASK | MODF_NODISMEMBER);
}

inline constexpr NamedValue MEANS_OF_DEATH_CONSTANTS[] = {
	FOR_EACH_MEANS_OF_DEATH(NAMED_ROW) NAMED_VALUE(MOD_TOTAL),
	NAMED_VALUE(MODF_LEGSSHOT),
	NAMED_VALUE(MODF_DISMEMBER),
	NAMED_VALUE(MODF_NOPROTECT),
	NAMED_VALUE(MODF_NODISMEMBER),
	NAMED_VALUE(MODF_NOKNOCKBACK),
	NAMED_VALUE(MODF_HEADSHOT),
	NAMED_VALUE(MODF_HANDSHOT),
	NAMED_VALUE(MODF_MASK),
};

// The constant's name, or "<bad_mod>".
const char* GetModName(i32 mod);
// The number of a constant's name, compared exactly; MOD_TOTAL when there is none.
i32 GetModByName(const char* name);

// The kind of harm. The value must be free of MODF_ flags.
bool IsBurningMod(i32 mod); // sets on fire
bool IsFlameMod(i32 mod);   // burns, even if it doesn't set on fire
bool IsHeavyHitMod(i32 mod);
bool IsPiercingMod(i32 mod);
bool IsExplosionMod(i32 mod);
bool IsMeleeMod(i32 mod);
bool IsBlastMod(i32 mod);
bool IsBulletMod(i32 mod);

static_assert(MOD_FORCED_DEATH == 38, "saved games know them by number: a new one goes to the end");
// How likely a shot passes through things that stop only some shots, 0 to 1.
f32 GetRandomFirePassChance(i32 mod);
