#include "game/weapons/shots/launch.h"

#include "game/weapons/weapon.h"

void ArchiveSplinterParameters(TSplinterParameters& splinters, CMedia& media) {}

i32 CWeapon::FireRocket(CEntity* owner, const TRocketLaunch& rocket) {
	return NO_ENTITY;
}

void CWeapon::FireFlameChunk(CEntity* owner, const TFlameLaunch& flame) {}

i32 CWeapon::LaunchGrenade(CEntity* owner, const TGrenadeThrow& grenade) {
	return NO_ENTITY;
}

void CWeapon::FireMeleeTrace(CEntity* attacker, const TMeleeStrike& strike) {}
