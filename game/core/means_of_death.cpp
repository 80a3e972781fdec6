#include "game/core/means_of_death.h"

#include <cstring>

const char* GetModName(i32 mod) {
	return mod >= 0 && mod < MOD_TOTAL ? MEANS_OF_DEATH_CONSTANTS[mod].name : "<bad_mod>";
}

i32 GetModByName(const char* name) {
	for (i32 mod = 0; mod < MOD_TOTAL; mod++) {
		if (!strcmp(name, MEANS_OF_DEATH_CONSTANTS[mod].name)) {
			return mod;
		}
	}
	return MOD_TOTAL;
}

template <class... Mods>
static bool IsOneOf(i32 mod, Mods... members) {
	return ((mod == members) || ...);
}

bool IsBurningMod(i32 mod) {
	return IsOneOf(mod, MOD_ACTIVE_FLAME, MOD_MOLOTOV, MOD_FLAMETHROWER);
}

bool IsFlameMod(i32 mod) {
	return mod == MOD_PASSIVE_FLAME || IsBurningMod(mod);
}

bool IsHeavyHitMod(i32 mod) {
	return IsOneOf(mod, MOD_ITHACA37, MOD_SVT40, MOD_B41, MOD_FG42, MOD_MG42, MOD_MGDP);
}

bool IsPiercingMod(i32 mod) {
	return IsOneOf(mod, MOD_COLT, MOD_K98, MOD_B41, MOD_FG42, MOD_MG42, MOD_MGDP);
}

bool IsExplosionMod(i32 mod) {
	return IsOneOf(mod, MOD_GRENADE_M39, MOD_ROCKET_SPLASH);
}

bool IsMeleeMod(i32 mod) {
	return IsOneOf(mod, MOD_CLAMP, MOD_MELEE, MOD_KNIFE);
}

bool IsBlastMod(i32 mod) {
	return IsOneOf(mod, MOD_HAZARDOUS_ENVIRONMENT, MOD_MOLOTOV, MOD_GRENADE_M39, MOD_GRENADE_STUN, MOD_ROCKET, MOD_ROCKET_SPLASH);
}

bool IsBulletMod(i32 mod) {
	return mod >= MOD_WALTER && mod <= MOD_FLAK;
}

f32 GetRandomFirePassChance(i32 mod) {
	static constexpr struct {
		i32 last;
		f32 chance;
	} CHANCES[] = {{MOD_GRENADE_STUN, 0}, {MOD_LUGER, 0.3f}, {MOD_COLT, 0.6f}, {MOD_M1918, 0.9f},
	               {MOD_THOMPSON, 0.5f},  {MOD_MGDP, 0.7f},  {MOD_FLAK, 0.9f}};
	for (const auto& row : CHANCES) {
		if (mod <= row.last) {
			return row.chance;
		}
	}
	return 0;
}
