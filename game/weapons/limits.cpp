#include "game/weapons/limits.h"

void CLimits::Init() {}

i32 CLimits::GetMaxAmmo(i32 ammo) {
	return 0;
}

i32 CLimits::GetDefAmmo(i32 ammo) {
	return 0;
}

void CLimits::Archive(CMedia& media) {}

f32 GetPlayerDamageTakenCoeff() {
	return 1.0f;
}

f32 GetPlayerDamageCoeff() {
	return 1.0f;
}

f32 GetAmmoQuantityCoeff() {
	return 1.0f;
}
