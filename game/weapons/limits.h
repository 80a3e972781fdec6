// How much ammunition a creature carries, and the numbers of the difficulty level.
#pragma once

#include "engine/types.h"

class CMedia;

class CLimits {
public:
	static void Init();
	static i32 GetMaxAmmo(i32 ammo);
	static i32 GetDefAmmo(i32 ammo);
	static void Archive(CMedia& media);
};

// Factors of the single-player difficulty; 1 in multiplayer.
f32 GetPlayerDamageTakenCoeff();
f32 GetPlayerDamageCoeff();
f32 GetAmmoQuantityCoeff();
