#include "game/world/means_of_death.h"

#include <cstring>

const char* GetModName(i32 mod) {
	return mod >= 0 && mod < MOD_TOTAL ? MEANS_OF_DEATH_CONSTANTS[mod].name : "<bad_mod>";
}

i32 GetModByName(const char* name) {
	for (i32 mod = 0; mod < MOD_TOTAL; mod++)
		if (!strcmp(name, MEANS_OF_DEATH_CONSTANTS[mod].name))
			return mod;
	return MOD_TOTAL;
}
