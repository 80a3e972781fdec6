// How much ammunition a creature may carry, and the values of the difficulty level.
#pragma once

#include "engine/types.h"

class CMedia;
struct TTimedEffect;

// Read from the settings at every level start. limits.cpp names the files.
class CLimits {
public:
	static void Init();
	// Both are 0 for an unknown kind of ammunition.
	static i32 GetMaxAmmo(i32 ammo);
	static i32 GetDefAmmo(i32 ammo); // the amount for a revived player or a new actor
	static void Archive(CMedia& media);
};

// The difficulty level counts only in single player.
f32 GetPlayerMaxArmor();
f32 GetPlayerDefaultArmor();
f32 GetPlayerMaxHealth();
f32 GetPlayerDamageTakenCoeff();
f32 GetPlayerDamageCoeff();
f32 GetAmmoQuantityCoeff(); // factor for everything that items give

// Fills in what a PowerupType does. An unknown type is reported and changes nothing.
void GetPowerupInfo(TTimedEffect& effect, i32 type);
