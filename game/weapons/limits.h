// How much ammunition a creature carries, and the numbers of the difficulty level.
#pragma once

#include "engine/types.h"

class CMedia;
struct TTimedEffect;

// Read from the settings at every level start; see limits.cpp for the files.
class CLimits {
public:
	static void Init();
	// Both are 0 for no kind of ammunition.
	static i32 GetMaxAmmo(i32 ammo);
	static i32 GetDefAmmo(i32 ammo); // what a revived player or an actor starts with
	static void Archive(CMedia& media);
};

// The difficulty counts only in single player.
f32 GetPlayerMaxArmor();
f32 GetPlayerDefaultArmor();
f32 GetPlayerMaxHealth();
f32 GetPlayerDamageTakenCoeff();
f32 GetPlayerDamageCoeff();
f32 GetAmmoQuantityCoeff(); // of all that items give

// What a PowerupType does. Another one is reported and changes nothing.
void GetPowerupInfo(TTimedEffect& effect, i32 type);
