#include "game/ai/attack_types.h"

#include <iterator>

#include "engine/text.h"
#include "game/weapons/weapon_ids.h"

static constexpr const char* NAMES[] = {
#define ATTACK_TYPE_NAME(id, name) name,
	FOR_EACH_ATTACK_TYPE(ATTACK_TYPE_NAME)
#undef ATTACK_TYPE_NAME
};
static_assert(std::size(NAMES) == EAT_UNKNOWN);

EAttackType GetAttackTypeByName(const char* name) {
	i32 type = 0;
	while (type < EAT_UNKNOWN && !EqualNoCase(NAMES[type], name)) {
		type++;
	}
	return EAttackType(type);
}

const char* GetAttackTypeName(i32 type) {
	return type >= 0 && type < EAT_UNKNOWN ? NAMES[type] : "_bad_attack_type_";
}

i32 GetWeaponRank(i32 weapon) {
	static constexpr u8 RANKS[] = {0, 1, 4, 4, 4, 8, 8, 8, 9, 9, 9, 9, 9, 9, 10, 10, 10, 10, 10, 10, 10, 10, 5, 5, 5, 1, 1, 3, 2, 10, 4};
	static_assert(std::size(RANKS) == EWI_TOTAL);
	return weapon >= 0 && weapon < EWI_TOTAL ? RANKS[weapon] : weapon;
}
