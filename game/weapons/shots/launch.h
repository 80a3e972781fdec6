// The values that weapons without bullets pass on: for rockets, flames, grenades and strikes. See the operations of
// CWeapon.
#pragma once

#include "game/weapons/shots/shot.h"

class CMedia;

struct TRocketLaunch {
	bool torpedo = false;
	i32 kind = 0; // see CProjectile
	QVec3 position;
	QVec3 direction;
	f32 turnSpeed = 0;
	f32 speed = 0;
	f32 acceleration = 0;
	f32 gravityFactor = 0;
	f32 damage = 0;
	f32 splashDamage = 0;
	f32 splashRadius = 0;
	f32 kick = 0;
	f32 secondKick = 0;
	f32 maxDistance = 0;
	i32 meansOfDeath = 0;
	i32 splashMeansOfDeath = 0;
};

struct TFlameLaunch {
	i32 kind = 0; // kind of flame that clients show
	QVec3 position;
	QVec3 direction;
	f32 speed = 0;
	f32 damage = 0;
	f32 splashDamage = 0;
	f32 splashRadius = 0;
	f32 kick = 0;
	i32 meansOfDeath = 0;
	i32 splashMeansOfDeath = 0;
};

// The splinters of an exploding grenade.
inline constexpr i32 MOST_SPLINTERS = 1023;
struct TSplinterParameters {
	i32 m_nNumSplinters = 0; // real ones, each of which is a shot in a random direction
	f32 m_fSplinterMinDamage = 0;
	f32 m_fSplinterMaxDamage = 0;
	f32 m_fFakeSplinterChance = 0; // per cent
	i32 m_nMaxFakeSplinters = 0;   // most of them beside the grenade
	f32 m_fFakeSplintersMaxDistance = 0;
};
void ArchiveSplinterParameters(TSplinterParameters& splinters, CMedia& media);

struct TGrenadeThrow {
	i32 poolType = 0; // kind of grenade in the physics pool
	QVec3 position;
	QVec3 direction;
	f32 speed = 0;
	f32 lifeTime = 0; // seconds until it explodes
	i32 weapon = 0;
	const TSplinterParameters* splinters = nullptr; // these are copied
};

enum MeleeFlags : u32 {
	MLF_NO_SOLID_EFFECT = 0x4, // no impact effect for a strike that starts inside something
	MLF_SHOCK_WAVE = 0x1000
};

struct TMeleeStrike {
	QVec3 start;
	QVec3 direction;
	f32 damage = 0;
	f32 kickForce = 0;
	f32 reach = 0;
	i32 meansOfDeath = 0;
	i32 effect = 0;
	u32 flags = 0; // MeleeFlags
	const TCameraKickInfo* kick = nullptr;
	bool electroshock = false;
};
