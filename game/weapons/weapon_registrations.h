// The weapons that there are.
#pragma once

#include "engine/types.h"

class CMonster;
class CWeapon;

enum WeaponCode : u32 {
	WCD_PLAYER = 1,       // players may have it
	WCD_AMMO_WITH_IT = 4, // thrown away, it takes its ammunition along
						  // 2 and 8 are kept for those who ask.
};

// What a weapon doesn't say of itself.
struct TWeaponRegistration {
	const char* model; // files in the folder of weapon models; null for none
	const char* fullModel;
	u32 code;
	const char* displayKey;
	CWeapon* (*factory)(CMonster* owner, bool hidden);
};

inline constexpr i32 WEAPON_REGISTRATION_COUNT = 31;
extern const TWeaponRegistration WEAPON_REGISTRATIONS[WEAPON_REGISTRATION_COUNT];
