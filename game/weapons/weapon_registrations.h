// The registered weapons.
#pragma once

#include "engine/types.h"

class CMonster;
class CWeapon;

enum WeaponCode : u32 {
	WCD_PLAYER = 1,       // players may have it
	WCD_AMMO_WITH_IT = 4, // a weapon that is thrown away takes its ammunition along
						  // 2 and 8 have no effect; GetWeaponCode only returns them.
};

// Everything about a weapon that its class doesn't know itself.
struct TWeaponRegistration {
	const char* model; // files in the folder of weapon models; null for none
	const char* fullModel;
	u32 code;
	const char* displayKey;
	CWeapon* (*factory)(CMonster* owner, bool hidden);
};

inline constexpr i32 WEAPON_REGISTRATION_COUNT = 31;
extern const TWeaponRegistration WEAPON_REGISTRATIONS[WEAPON_REGISTRATION_COUNT];
